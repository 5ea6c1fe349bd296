import type { Page } from 'playwright-core';

const PANEL = `
<div class="panel-section sample-panel">
  <div class="panel-row wide"><label>Height</label>
    <input class="crv-form-control" name="height" rv-value="parameters.height.unitsValue" rv-on-change="parameters.height.valueChanged">
  </div>
</div>`;

/** How the next computations of the sample tools behave. */
export type SampleBehavior = 'fails' | 'waits for the user to cancel' | 'works';

declare global {
  var sample: {
    behavior: SampleBehavior;
    activation: 'works' | 'rejects' | 'declines' | 'takes 300 ms';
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
    Object.assign(globalThis.sample, { behavior: 'works', activation: 'works' });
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
  globalThis.sample = { behavior: 'works', activation: 'works', reset };
}

/** Runs in the page: declares two tools that move the highest vertices of the selected mesh, with a button for each. */
function declareSampleTools(): void {
  const { toolsAPI, toolHelpers, localizationService } = Corvane.Services;
  const { Toolkit, SelectionFilters } = toolsAPI;
  const delay = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

  const createService = (direction: 1 | -1) => {
    const service = toolHelpers.createExplicitSaveTool({
      recordsStrokes: direction < 0,
      async compute({ targets, parameters, progress }) {
        const [target] = targets;
        if (!target?.original.isMesh()) throw new Error('Select a mesh');
        if (sample.behavior === 'waits for the user to cancel') while (!progress.aborting) await delay(20);
        const changed = target.original.topologyClone();
        const vertices = changed.getVertices();
        let top = Number.NEGATIVE_INFINITY;
        for (let at = 1; at < vertices.length; at += 3) top = Math.max(top, vertices[at] ?? top);
        for (let at = 1; at < vertices.length; at += 3) {
          if (vertices[at] === top) vertices[at] = top + direction * Number(parameters['height']);
        }
        await THREEkv.GeometryUtils.extractFromVerticesAndFaces(changed);
        changed.allocateArrays();
        changed.initFaceRings();
        changed.updateFacesAabbAndNormal();
        changed.computeFaceNormals();
        await changed.populateEdges();
        return () => {
          target.object.geometry = changed;
          if (sample.behavior === 'fails') throw new Error('The sample was told to fail');
        };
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

  for (const [id, name, direction] of [
    ['sampleLift', 'Sample Lift', 1],
    ['sampleSink', 'Sample Sink', -1],
  ] as const) {
    const key = `tools/toolkit/${id}`;
    localizationService.addValue('en-us', 'newbie', `${key}/name`, name);
    localizationService.addValue('en-us', 'newbie', `${key}/iconClass`, 'crv-icon-extrusion');
    Toolkit.addTool(id)
      .forSelection(SelectionFilters.oneObject)
      .declareNumberParameter('height', 5, 0, 100, true)
      .hideSelectedObjectsDimensions()
      .implementWith(Object.assign(createService(direction), { name: id }))
      .setUITemplate('~currentDeployment/modules/sample/panel.html', true);
  }

  const buttons = Toolkit.generateToolsButtonsListModel(['sampleLift', 'sampleSink']);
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

/** Gives the editor page two small tools whose changes wait for a save. */
export async function addSampleTools(page: Page): Promise<void> {
  await page.route('**/modules/sample/panel.html*', (route) =>
    route.fulfill({ contentType: 'text/html', body: PANEL }),
  );
  await page.evaluate(prepareSample);
  await page.evaluate(declareSampleTools);
}
