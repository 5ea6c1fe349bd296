import type { Page } from 'playwright-core';
import type { Computation, ExplicitSaveToolDefinition } from '../scripts/tools/explicitSaveTool';

const PANEL = `
<div class="panel-section sample-panel">
  <div class="panel-row wide"><label>Height</label>
    <input class="crv-form-control" name="height" rv-value="parameters.height.unitsValue" rv-on-change="parameters.height.valueChanged">
  </div>
</div>`;

const HELD_PANEL = `
<div class="panel-section sample-panel">
  <input class="crv-form-control" name="height" rv-value="held.height" rv-on-change="heightChanged">
</div>`;

/** How the next computations of the sample tools behave. */
export type SampleBehavior = 'fails' | 'fails to complete' | 'never answers' | 'works';

declare global {
  var sample: {
    behavior: SampleBehavior;
    activation: 'works' | 'rejects' | 'declines' | 'takes 300 ms';
    /** What the tools without declared parameters work with. */
    held: { height: number };
    stopped: number;
    /** One selected cube of 100 mm, no tool, no history and no messages. */
    reset(): Promise<void>;
  };
}

/** Runs in the page. */
function prepareSample(): void {
  const { threejsService, toolsAPI, undoRedoLogService } = Corvane.Services;
  const [cube] = threejsService.getAllRealObjects();
  if (!cube?.geometry.isMesh()) throw new Error('The new project has no cube');
  const { name } = cube;
  const geometry = cube.geometry.topologyClone();
  const reset = async () => {
    Object.assign(globalThis.sample, { behavior: 'works', activation: 'works', held: { height: 5 }, stopped: 0 });
    await toolsAPI.complexTransform.cancelIfChosen();
    await toolsAPI.activateObjectsSelection();
    for (const id of ['sampleLift', 'sampleSink']) {
      await toolsAPI.resetToolParameters(toolsAPI.resolveTool('toolkit', id), false, toolsAPI.skipNotification);
    }
    threejsService.deselectAllObjects();
    threejsService.deleteObjects(threejsService.getAllRealObjects());
    const fresh = new THREEkv.Mesh(geometry.topologyClone(), cube.material);
    fresh.name = name;
    fresh.position.set(0, 50, 0);
    await THREEkv.GeometryUtils.extractFromVerticesAndFaces(fresh.geometry);
    Corvane.Services.materialService.populateMaterialsFromMaterialData(fresh);
    await threejsService.addToScene(fresh, { skipUndo: true, forceSceneUpdateNotification: true });
    threejsService.selectObject(fresh);
    await undoRedoLogService.clearUndoLogs();
    document.querySelector('#toast-container')?.replaceChildren();
  };
  globalThis.sample = { behavior: 'works', activation: 'works', held: { height: 5 }, stopped: 0, reset };
}

/**
 * Runs in the page: declares tools that move the highest vertices of the selected mesh, with a button for each. Lift and
 * Sink have declared parameters; Swap holds its settings and replaces the object; Late has no preview.
 */
function declareSampleTools(): void {
  const { toolsAPI, toolHelpers, localizationService } = Corvane.Services;
  const { Toolkit, SelectionFilters } = toolsAPI;
  const delay = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

  async function lift({ targets: [target], progress }: Computation<object>, height: number) {
    if (!target?.original.isMesh()) throw new Error('Select a mesh');
    if (sample.behavior === 'never answers') {
      await new Promise(() => progress.signal.addEventListener('abort', () => sample.stopped++));
    }
    const changed = target.original.topologyClone();
    const vertices = changed.getVertices();
    let top = Number.NEGATIVE_INFINITY;
    for (let at = 1; at < vertices.length; at += 3) top = Math.max(top, vertices[at] ?? top);
    for (let at = 1; at < vertices.length; at += 3) if (vertices[at] === top) vertices[at] = top + height;
    await THREEkv.GeometryUtils.extractFromVerticesAndFaces(changed);
    changed.allocateArrays();
    changed.initFaceRings();
    changed.updateFacesAabbAndNormal();
    changed.computeFaceNormals();
    await changed.populateEdges();
    const change = () => {
      target.object.geometry = changed;
      if (sample.behavior === 'fails') throw new Error('The sample was told to fail');
    };
    return { object: target.object, changed, change };
  }

  const createService = (direction: 1 | -1) => {
    const service = toolHelpers.createExplicitSaveTool({
      recordsStrokes: direction < 0,
      bakes: true,
      async compute(computation) {
        const { change } = await lift(computation, direction * Number(computation.settings['height']));
        return { change };
      },
    });
    const { activate } = service;
    service.activate = async (tool, wasPaused) => {
      if (sample.activation === 'rejects') throw new Error('The sample does not start');
      if (sample.activation === 'declines') return toolsAPI.ToolActivationDeclined;
      if (sample.activation === 'takes 300 ms') await delay(300);
      return activate?.(tool, wasPaused);
    };
    return service;
  };

  const held: Omit<ExplicitSaveToolDefinition<{ height: number }>, 'compute'> = {
    settings: {
      read: () => ({ height: Number(sample.held.height) }),
      write: (values) => Object.assign(sample.held, values),
    },
    recordsStrokes: true,
    createPanel: (members, session) => ({
      ...members,
      held: sample.held,
      heightChanged: () => session.settingsChanged(),
    }),
    completing(_undoUsage, { targets }) {
      if (sample.behavior !== 'fails to complete') return;
      Corvane.Services.threejsService.deleteObjects(targets.map(({ object }) => object));
      throw new Error('The sample was told not to complete');
    },
  };
  const swap = toolHelpers.createExplicitSaveTool({
    ...held,
    async compute(computation) {
      const { object, changed } = await lift(computation, computation.settings.height);
      if (sample.behavior === 'fails') throw new Error('The sample was told to fail');
      const mesh = new THREEkv.Mesh(changed, new THREEkv.PhongMaterial());
      mesh.position.copy(object.position);
      return { added: [mesh], removed: [object] };
    },
  });
  const late = toolHelpers.createExplicitSaveTool({
    ...held,
    previews: 'never',
    compute: async (computation) => ({ change: (await lift(computation, computation.settings.height)).change }),
  });

  const services = { sampleLift: createService(1), sampleSink: createService(-1), sampleSwap: swap, sampleLate: late };
  for (const [id, service] of Object.entries(services)) {
    const key = `tools/toolkit/${id}`;
    const isHeld = service === swap || service === late;
    localizationService.addValue('en-us', 'newbie', `${key}/name`, id.replace('sample', 'Sample '));
    localizationService.addValue('en-us', 'newbie', `${key}/iconClass`, 'crv-icon-extrusion');
    const tool = Toolkit.addTool(id)
      .forSelection(SelectionFilters.oneObject)
      .hideSelectedObjectsDimensions()
      .implementWith(Object.assign(service, { name: id }))
      .setUITemplate(`~currentDeployment/modules/sample/${isHeld ? 'held' : 'panel'}.html`, true);
    if (!isHeld) tool.declareNumberParameter('height', 5, 0, 100, true);
  }

  const buttons = Toolkit.generateToolsButtonsListModel(Object.keys(services));
  const bar = document.createElement('div');
  bar.style.cssText = 'position:fixed;bottom:120px;left:400px;z-index:500';
  for (const model of buttons) {
    const button = document.createElement('button');
    button.id = model.toolId;
    button.className = 'allow-hotkeys';
    button.textContent = model.text;
    button.addEventListener('click', (event) => {
      model.refresh();
      void model.click(event);
    });
    bar.append(button);
  }
  for (const group of ['transformations', 'saveComplexTransform']) {
    const element = document.createElement('i');
    element.setAttribute('markup-group', group);
    bar.append(element);
  }
  document.body.append(bar);
}

/** Gives the editor page small tools whose changes wait for a save. */
export async function addSampleTools(page: Page): Promise<void> {
  for (const [name, body] of Object.entries({ panel: PANEL, held: HELD_PANEL })) {
    await page.route(`**/modules/sample/${name}.html*`, (route) => route.fulfill({ contentType: 'text/html', body }));
  }
  await page.evaluate(prepareSample);
  await page.evaluate(declareSampleTools);
}
