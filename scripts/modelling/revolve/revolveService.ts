/*
 * Provides the revolve tool: it joins the source, the axis choice and the panel of one use to the
 * shared frame for tools with explicit saving. Opening creates source and axis, the panel follows,
 * and closing drops all three. Changes of settings or axis lead the session back to the
 * computation, which reads the axis from the source and the rest from the settings. Outside of a
 * use every entry point does nothing.
 */
import { RevolveGeometry, RevolveSource } from '../../../kernel/algorithms/revolve/revolveGeometry';
import { Mesh } from '../../../kernel/geometry/mesh';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { borrowPreviewHelper, returnPreviewHelper } from '../../selection/pointPicking/pointMarkers';
import {
  type Computation,
  createExplicitSaveTool,
  type ExplicitSaveTool,
  type ToolResult,
  type ToolSession,
} from '../../tools/explicitSaveTool';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { describeStart } from '../../tools/tutorialSettings';
import { AxisChoice } from './axisChoice';
import { RevolvePanel } from './revolvePanel';
import { DEFAULTS, findLabels, limitOffsets, makeSettings, type RevolveSettings } from './settings';

interface RevolveService extends ExplicitSaveTool<RevolveSettings> {
  revolveAroundEdge(): void;
  selectEdgeToRevolveAround(uuid: string, edgeId: number): void;
  invokeMouseClickFromTutorialAutoPlaying(): void;
  invokeDragDetailFromTutorialAutoPlaying(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    /** Turns a sketch, or what is picked of an object, about an axis. */
    revolveService: RevolveService;
  }
}

/** What a use of the tool works with. */
interface Use {
  source: RevolveSource;
  axis: AxisChoice;
  panel?: RevolvePanel;
}

Services.addFactory('revolveService', (): RevolveService => {
  const settings = makeSettings();
  // Set between opening and closing. Callbacks read it when they run, because the panel is added
  // later than the axis.
  let use: Use | undefined;

  function compute({ settings: values }: Computation<RevolveSettings>): ToolResult | undefined {
    // No solid is made while an axis is being picked, nor from a source that is too complex.
    if (!use || use.source.isComplex || use.axis.isPicking) return undefined;
    // The offset goes into the source before the handles are placed and the solid is built, since
    // both take it from there.
    use.source.offset.set(values.x, values.y, values.z);
    use.axis.placeHandles();
    const geometry = new RevolveGeometry(use.source, values);
    // Without faces there is no result, rather than an empty mesh in the scene.
    if (geometry.getFaceAmount() === 0) return undefined;
    const mesh = new Mesh(geometry, []);
    Services.materialService.populateMaterialsFromMaterialData(mesh);
    mesh.renderOrder = 0.7;
    // Each result finds the object as it was when the tool opened, that is in sight.
    const hidden = use.panel?.areOthersHidden() ? [use.source.object] : [];
    return { added: [mesh], hidden, namedAs: 'revolvedMesh' };
  }

  function open(session: ToolSession<RevolveSettings>): void {
    if (isTutorialAtWork()) {
      settings.reset();
      Services.mainService.getTransformations().sortSelectedRegions();
    }
    const { x, y, z, edgeMode } = DEFAULTS;
    // Offset and edge mode start afresh with each use, while the other settings keep their last
    // values unless a tutorial is at work.
    settings.write({ x, y, z, edgeMode });
    limitOffsets(settings);
    borrowPreviewHelper();
    const region = Services.mainService.getTransformations()._regionParameters;
    const source = new RevolveSource(session.targets[0].object, region);
    let isFrameDue = false;
    const axis = new AxisChoice(source, {
      // One picture needs one solid, however often the pointer moves.
      moved() {
        // Further moves before the next frame are dropped without loss: the computation reads the
        // axis as it stands by then.
        if (isFrameDue) return;
        isFrameDue = true;
        requestAnimationFrame(() => {
          isFrameDue = false;
          void session.picksChanged();
        });
      },
      picked: () => use?.panel?.endPicking(),
      listTargets: () => (use?.panel?.areOthersHidden() ? [source.object] : undefined),
    });
    use = { source, axis };
    // A source that is too complex gets no handles, and its axis stays settled.
    if (source.isComplex) warn('messages/tooComplexGeometryMayBeProduced');
    else axis.enter('handles');
    if (source.mightCreateNonManifoldGeometry())
      warn('messages/nonManifoldGeometryMayBeProduced', { toolName: session.tool.getName() });
    else if (source.hasDividedOutlines()) warn('messages/dividedOutlines');
  }

  function mayApply(): boolean {
    // An unfinished pick is ended before applying, since the computation yields nothing during
    // one.
    if (use?.source.isComplex) warn('messages/tooComplexGeometryMayBeProduced');
    else use?.panel?.endPicking();
    // Compared with false, so that a missing use refuses as well.
    return use?.source.isComplex === false;
  }

  function record({ tool }: ToolSession<RevolveSettings>): void {
    const { tutorialRecordService: recorder } = Services;
    if (!use || !recorder.getTutorialRecordingStatus()) return;
    const { edgeMode, ...values } = settings.read();
    const { fillStart, fillEnd, flipOrientation } = DEFAULTS;
    // At the default angle these three are recorded with their defaults, whatever the panel holds.
    // They are spread after the values in order to replace them.
    const idle = values.angle === DEFAULTS.angle ? { fillStart, fillEnd, flipOrientation } : {};
    // At most one of `chosen` and `drawn` is set, as taking one clears the other. With neither,
    // the edge is recorded as -1 with an empty uuid.
    const { chosen, drawn, deltas } = use.axis;
    recorder.recordRevolveChanges(
      ...describeStart(tool),
      'objectCreate',
      { ...values, ...idle },
      DEFAULTS,
      chosen?.edgeId ?? -1,
      chosen?.object.uuid ?? '',
      findLabels(),
      {},
      !!drawn,
      drawn?.[0],
      drawn?.[1],
      deltas,
    );
  }

  const service = createExplicitSaveTool<RevolveSettings>({
    settings,
    compute,
    createPanel(members, session) {
      if (!use) return members;
      use.panel = new RevolvePanel(members, session, settings, use.axis, use.source);
      // Requested only once the panel is stored, because the computation asks it whether other
      // objects are hidden.
      void session.preview();
      return use.panel.model;
    },
    tutorial: {
      groups: { offset: ['x', 'y', 'z'] },
      mark() {
        use?.axis.markForTutorial();
        use?.panel?.followPlayedMode();
      },
    },
    texts: { noResult: 'tools/toolkit/revolve/empty' },
    opened: open,
    mayApply,
    completed: record,
    closed() {
      // Handles, filters and hidden objects are released while `use` still leads to them.
      use?.axis.close();
      use?.panel?.close();
      use = undefined;
      returnPreviewHelper();
    },
  });

  return {
    ...service,
    revolveAroundEdge: () => use?.panel?.model.turnOnEdgeSelection(),
    // Takes the same path as a click on the edge, with the tutorial's check. An unknown uuid is
    // ignored.
    selectEdgeToRevolveAround(uuid, edgeId) {
      const object = Services.threejsService.getObjectByUUID(uuid);
      if (object) use?.axis.takeEdge({ object, edgeId });
    },
    invokeMouseClickFromTutorialAutoPlaying: () => use?.axis.clickTaughtPoint(),
    invokeDragDetailFromTutorialAutoPlaying: () => use?.axis.replayDrag(),
  };
});
