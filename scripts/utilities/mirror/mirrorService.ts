import { HiddenObject3D } from '../../../kernel/geometry/hiddenObject3D';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { createExplicitSaveTool, type ExplicitSaveTool, type ToolSession } from '../../tools/explicitSaveTool';
import { HeldSettings } from '../../tools/heldSettings';
import type { ToolPanelMembers } from '../../tools/toolPanel';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { describeStart } from '../../tools/tutorialSettings';
import { readEdgeLine } from './edgeChoosing';
import { type MirrorStart, mirrorObjects } from './mirroredObjects';
import {
  findMirrorPlane,
  lowestOffset,
  MIRROR_DEFAULTS,
  type MirrorBox,
  type MirrorPicks,
  type MirrorSettings,
  type MirrorSide,
  offsetTo,
  offsetToCentre,
  roundOffset,
} from './mirrorMath';
import { MirrorPicking, makeEmptyPicks, type PickKind } from './mirrorPicking';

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

interface Snapshot {
  settings: MirrorSettings;
  picks: MirrorPicks;
}

type MirrorPanel = ToolPanelMembers & {
  /** What the user is to click now. */
  pickKind: PickKind;
  blockedByTutorialsButtons: Record<string, boolean>;
};

const SIDES = ['front', 'back', 'top', 'bottom', 'left', 'right'] as const;
const PAIR_OF = { front: 'front', back: 'front', top: 'top', bottom: 'top', left: 'left', right: 'left' } as const;
const PAIR_LABELS = { front: 'Back / Front', top: 'Bottom / Top', left: 'Left / Right' };
const SIDE_LABELS: Record<MirrorSide, string> = {
  front: 'Front',
  back: 'Back',
  top: 'Top',
  bottom: 'Bottom',
  left: 'Left',
  right: 'Right',
};

Services.addFactory('mirrorService', (): MirrorService => {
  const settings = new HeldSettings(MIRROR_DEFAULTS);
  const planeHolder = new HiddenObject3D();
  let picks = makeEmptyPicks();
  let box: MirrorBox;
  let starts: MirrorStart[] = [];
  let panel: MirrorPanel | undefined;
  let known = MIRROR_DEFAULTS;
  const session = (): ToolSession<MirrorSettings> | undefined => tool.currentSession();
  const gridSize = () => Services.mainService.getGridSize();

  const picking = new MirrorPicking({
    get picks() {
      return picks;
    },
    findCopies: () => session()?.result?.added ?? [],
    done(kind, point) {
      showPick();
      if (kind === 'plane') takeCustomPlane();
      if (kind === 'offset' && point)
        settings.write({ offset: roundOffset(offsetTo(point, settings.read(), box, picks)) });
      void session()?.settingsChanged();
    },
  });

  function showPick(): void {
    if (panel) panel.pickKind = picking.kind;
  }

  /** The objects stand unmirrored while the user picks what to mirror them by. */
  function startPick(kind: PickKind): void {
    if (kind !== 'offset') session()?.discardPreview();
    picking.start(kind);
    showPick();
  }

  function listDirections(): void {
    const { createCopy } = settings.read();
    const custom = picks.drawPlaneData.isSet ? [['custom', text('mirror/customPlane')] as const] : [];
    const sides = createCopy ? SIDES.map((side) => [side, SIDE_LABELS[side]] as const) : Object.entries(PAIR_LABELS);
    settings.setChoices('direction', [...sides, ...custom]);
  }

  function refreshLimits(): void {
    const { direction } = settings.read();
    settings.setLimits({
      offset: { min: lowestOffset(direction, box, gridSize()), max: gridSize(), decimals: 2, isLength: true },
      rotateX: { min: -90, max: 90 },
      rotateY: { min: -90, max: 90 },
    });
  }

  function takeCustomPlane(): void {
    if (!isTutorialPlaying()) settings.write({ offset: 0, rotateX: 0, rotateY: 0 });
    settings.write({ direction: 'custom' });
    session()?.acceptSettings();
    known = settings.read();
    listDirections();
    refreshLimits();
  }

  /** Settings that follow from the one that the user has changed. */
  function adaptSettings(): void {
    const now = settings.read();
    if (now.createCopy !== known.createCopy && !now.createCopy && now.direction !== 'custom')
      settings.write({ direction: PAIR_OF[now.direction] });
    if (now.direction !== known.direction && now.createCopy && !isTutorialPlaying())
      settings.write({ offset: 0, rotateX: 0, rotateY: 0 });
    if (now.createCopy !== known.createCopy) listDirections();
    refreshLimits();
  }

  function pickOfMode({ mirrorMode, edgeMode }: MirrorSettings): PickKind {
    if (mirrorMode === 'plane') return '';
    if (mirrorMode === 'point') return 'point';
    return edgeMode === 'choose' ? 'edge' : 'line';
  }

  /** Another mode asks for another pick. */
  function followMode(): void {
    const now = settings.read();
    const isOther = now.mirrorMode !== known.mirrorMode || now.edgeMode !== known.edgeMode;
    known = now;
    if (!isOther) return;
    picking.stop();
    if (now.mirrorMode === 'line') picks.edgeData = makeEmptyPicks().edgeData;
    if (now.mirrorMode === 'point') picks.pointData = makeEmptyPicks().pointData;
    const kind = pickOfMode(now);
    if (kind) startPick(kind);
    showPick();
  }

  /** The mode may have been set by something else than a press on its button. */
  function startMissingPick(): void {
    const values = settings.read();
    const kind = pickOfMode(values);
    const isMissing = values.mirrorMode === 'line' ? !picks.edgeData.isSet : !picks.pointData.isSet;
    if (kind && isMissing && picking.kind !== kind) picking.start(kind);
    showPick();
  }

  function restore({ settings: values, picks: picked }: Snapshot): void {
    picking.stop();
    picks = structuredClone(picked);
    settings.write(values);
    known = settings.read();
    listDirections();
    refreshLimits();
    startMissingPick();
  }

  /** The plane itself is a help only where the mirror images lie on its other side. */
  function showPlane({ result }: ToolSession<MirrorSettings>): void {
    const now = settings.read();
    planeHolder.clear();
    if (!result || !now.createCopy || now.mirrorMode !== 'plane') return;
    const plane = findMirrorPlane(now, box, picks);
    plane.updatePlaneMesh(gridSize());
    if (plane._planeMesh) planeHolder.add(plane._planeMesh);
    Services.mainService.addToSceneHelpers(planeHolder);
  }

  function changeOffset(offset: number): void {
    settings.write({ offset: roundOffset(offset) });
    void session()?.settingsChanged();
  }

  function drawPlane(): void {
    const { tutorialModeService: player } = Services;
    if (!panel || (isTutorialPlaying() && !player.isButtonPressAvailable('mirrorDrawPlane'))) return;
    startPick('plane');
    if (isTutorialPlaying()) player.validateButtonPress('mirrorDrawPlane');
  }

  function record({ tool }: ToolSession<MirrorSettings>): void {
    const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
    if (isTutorialPlaying()) player.refreshObjectsMap();
    if (!recorder.getTutorialRecordingStatus()) return;
    const values = settings.read();
    const { offset, rotateX, rotateY } = values.createCopy ? values : MIRROR_DEFAULTS;
    recorder.recordMirrorChanges(
      ...describeStart(tool),
      values.createCopy ? 'objectCreate' : 'editObject',
      { ...values, offset, rotateX, rotateY },
      MIRROR_DEFAULTS,
      picks.edgeData,
      picks.pointData,
      picks.drawPlaneData,
      values.createCopy ? undefined : PAIR_LABELS,
    );
  }

  const tool = createExplicitSaveTool<MirrorSettings>({
    bakes: true,
    recordsStrokes: true,
    settings: {
      read: settings.read,
      fields: settings.fields,
      write(values) {
        settings.write(values);
        known = settings.read();
        listDirections();
      },
      set onChange(tell: () => unknown) {
        settings.onChange = async () => {
          adaptSettings();
          followMode();
          await tell();
          // A tutorial may have given the mode back.
          if (picking.isOfMode() && picking.kind !== pickOfMode(settings.read())) picking.stop();
          showPick();
        };
      },
    },
    snapshot: {
      take: (): Snapshot => ({ settings: settings.read(), picks }),
      restore: (snapshot) => restore(snapshot as Snapshot),
    },
    compute: ({ settings: now }) => mirrorObjects(starts, now, box, picks),
    createPanel(members) {
      panel = {
        ...members,
        ...settings.fields,
        pickKind: picking.kind,
        blockedByTutorialsButtons: { mirrorDrawPlane: false },
      };
      return Object.assign(panel, {
        drawPlane,
        snapOffset: () => startPick('offset'),
        useCenterPlane: () => changeOffset(offsetToCentre(settings.read(), box, picks, gridSize())),
        pickAgain: () => startPick(pickOfMode(settings.read())),
        stopPicking() {
          picking.stop();
          showPick();
          void session()?.preview();
        },
      });
    },
    tutorial: {
      mark() {
        if (isTutorialPlaying()) startMissingPick();
      },
    },
    texts: {
      progress: 'messages/processingByTool',
      applyFailure: 'messages/mirror/finalizeFailed',
      noResult: 'messages/mirror/nothingPicked',
    },
    opened({ targets }) {
      const { min, max } = Services.mainService.getSurroundingBox();
      box = { min: min.clone(), max: max.clone() };
      starts = targets.map((target) => ({ ...target, place: target.object.position.clone() }));
      picks = makeEmptyPicks();
      settings.reset();
      known = settings.read();
      settings.setChoices('mirrorMode', [
        ['plane', text('mirror/plane')],
        ['line', text('mirror/line')],
        ['point', text('mirror/point')],
      ]);
      settings.setChoices('edgeMode', [
        ['choose', text('mirror/choose')],
        ['draw', text('mirror/draw')],
      ]);
      listDirections();
      refreshLimits();
    },
    shown: showPlane,
    async completing(undoUsage, { targets, result }) {
      const { threejsService, snapService } = Services;
      const copies = result?.added ?? [];
      const objects = targets.map(({ object }) => object);
      for (const { geometry } of objects) if (geometry.isMesh()) await geometry.populateEdges();
      threejsService.enlargeWorkspaceIfObjectsTooHuge('mirror', undoUsage, [...objects, ...copies]);
      snapService.adjustPositionToGridSize(copies.length > 0 ? copies : undefined);
    },
    completed(ended) {
      for (const { object } of ended.targets) object.updateDimensions();
      Services.eventManagerService.objectTransformationCompleted();
      record(ended);
    },
    closed() {
      picking.stop();
      planeHolder.clear().removeFromParent();
      starts = [];
      panel = undefined;
    },
  });

  return {
    ...tool,
    async cancelChanges(ending) {
      const objects = session()?.targets.map(({ object }) => object) ?? [];
      await tool.cancelChanges?.(ending);
      if (objects.length === 0) return;
      const { undoRedoLogService } = Services;
      undoRedoLogService
        .beginToolUsageForUndo(ending)
        .objectsUpdated(objects)
        .captureCurrentSelection()
        .operationCompleted();
    },
    mirrorDrawPlane: drawPlane,
    selectRegionToMirrorAround(uuid, _vertexIds, [edgeId]) {
      const object = Services.threejsService.getObjectByUUID(uuid);
      if (!object || edgeId === undefined || settings.read().mirrorMode !== 'line') return;
      picking.stop();
      picks.edgeData = readEdgeLine({ object, edgeId });
      showPick();
      void session()?.settingsChanged();
      Services.tutorialModeService.validateToolRegionSelection(uuid, [], [], [edgeId], [], [], []);
    },
    invokeMouseClickFromTutorialAutoPlaying: () => picking.clickTaughtPoint(),
    invokeMouseClickOnDetailFromTutorialAutoPlaying: () => picking.clickTaughtPoint(),
  };
});
