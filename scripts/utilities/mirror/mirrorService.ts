import { Services } from '../../core/services';
import { createExplicitSaveTool, type ExplicitSaveTool } from '../../tools/explicitSaveTool';
import { HeldSettings } from '../../tools/heldSettings';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { MIRROR_DEFAULTS, type MirrorSettings } from './mirrorMath';
import { type MirrorSnapshot, MirrorUse } from './mirrorUse';

/** Mirrors the selected objects across a plane, around a line or through a point. */
interface MirrorService extends ExplicitSaveTool<MirrorSettings> {
  /** Asks for the three points of a plane of one's own. */
  mirrorDrawPlane(): void;
  selectRegionToMirrorAround(uuid: string, vertexIds: readonly number[], edgeIds: readonly number[]): void;
  invokeMouseClickFromTutorialAutoPlaying(): void;
  invokeMouseClickOnDetailFromTutorialAutoPlaying(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    mirrorService: MirrorService;
  }
}

Services.addFactory('mirrorService', (): MirrorService => {
  const fields = new HeldSettings(MIRROR_DEFAULTS);
  let use: MirrorUse | undefined;

  const tool = createExplicitSaveTool<MirrorSettings>({
    bakes: true,
    recordsStrokes: true,
    settings: {
      read: fields.read,
      followUnits: fields.followUnits,
      fields: fields.fields,
      write: (values) => use?.writeSettings(values),
      set onChange(tell: () => unknown) {
        fields.onChange = () => use?.settingsChanged(tell);
      },
    },
    snapshot: {
      take: () => use?.takeSnapshot(),
      restore: (snapshot) => use?.restore(snapshot as MirrorSnapshot),
    },
    compute: ({ settings }) => use?.mirror(settings),
    createPanel: (members) => use?.createPanel(members) ?? members,
    tutorial: {
      mark() {
        if (isTutorialPlaying()) use?.startMissingPick();
      },
    },
    texts: {
      progress: 'messages/processingByTool',
      applyFailure: 'messages/mirror/finalizeFailed',
      noResult: 'messages/mirror/nothingPicked',
    },
    opened(session) {
      use = new MirrorUse(session, fields);
    },
    shown: () => use?.showPlane(),
    async completing(undoUsage, { targets, result }) {
      const { threejsService, snapService } = Services;
      const copies = result?.added ?? [];
      const objects = targets.map(({ object }) => object);
      for (const { geometry } of objects) if (geometry.isMesh()) await geometry.populateEdges();
      threejsService.enlargeWorkspaceIfObjectsTooHuge('mirror', undoUsage, [...objects, ...copies]);
      snapService.adjustPositionToGridSize(copies.length > 0 ? copies : undefined);
    },
    completed({ targets }) {
      for (const { object } of targets) object.updateDimensions();
      Services.eventManagerService.objectTransformationCompleted();
      use?.record();
    },
    closed() {
      use?.close();
      use = undefined;
    },
  });

  return {
    ...tool,
    async cancelChanges(ending) {
      const objects = tool.currentSession()?.targets.map(({ object }) => object) ?? [];
      await tool.cancelChanges?.(ending);
      if (objects.length === 0) return;
      // The history lists a cancelled mirroring too, as a step that holds the objects as they were.
      Services.undoRedoLogService
        .beginToolUsageForUndo(ending)
        .objectsUpdated(objects)
        .captureCurrentSelection()
        .operationCompleted();
    },
    mirrorDrawPlane: () => use?.drawPlane(),
    selectRegionToMirrorAround(uuid, _vertexIds, [edgeId]) {
      const object = Services.threejsService.getObjectByUUID(uuid);
      if (!object || edgeId === undefined || !use?.takeEdge({ object, edgeId })) return;
      Services.tutorialModeService.validateToolRegionSelection(uuid, [], [], [edgeId], [], [], []);
    },
    invokeMouseClickFromTutorialAutoPlaying: () => use?.clickTaughtPoint(),
    invokeMouseClickOnDetailFromTutorialAutoPlaying: () => use?.clickTaughtPoint(),
  };
});
