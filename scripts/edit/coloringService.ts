/*
 * Previews colours on the selected objects or on the picked region, then keeps them as one history
 * step or takes them back. One running ColorEdit is shared by the calls: storeInitialState with
 * its flag opens it, setSelectionColor paints through it, and finalizeColorChanges or
 * revertSelectionColor ends it. On a region of a mesh a preview may have to wait for the user's
 * answer, so it can finish well after the call that began it. The selection colour handed out is a
 * cached string, which stays as it is until something refreshes it.
 */
import { Color } from 'three';
import type { Mesh, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { COLORS_PER_SLOT } from '../../kernel/materials/slotNumbers';
import { Delegate } from '../core/delegate';
import { Services } from '../core/services';
import { longWork } from '../tools/longWork';
import { takeKeyboard } from '../ui/dialogs/keyboardHolders';
import type { ColorChangeData } from '../ui/widgets/colorPicker';
import { ColorEdit } from './colorEdit';
import { getSelectionOpacity, hasSelectionOpacity, setSelectionOpacity } from './opacity';
import { pickedFaces, pickedPoints, regionOwner } from './selectedRegion';

/** Colours and fades what is selected. */
interface ColoringService {
  /** With the flag a new edit begins; without it, what was selected meanwhile joins the running one. */
  storeInitialState(start?: boolean): void;
  /** A preview on the selection; false for an empty colour. */
  setSelectionColor(color: string): false | undefined;
  /** Keeps the previewed colours as one step of the history. */
  finalizeColorChanges(color?: string, change?: ColorChangeData, buttonId?: string): Promise<void>;
  revertSelectionColor(): void;
  /** "#" and six digits, or "N/A". */
  getSelectionColor(refresh?: boolean): string;
  manuallyRefreshSelectionColorsCache(): void;
  getSelectionColorChangedEvent(): Delegate<[]>;
  /** From 0 to 1, as the next one. */
  getSelectionOpacity(): number;
  /** False as well when only some of what is selected has it. */
  hasSelectionOpacity(opacity: number): boolean;
  setSelectionOpacity(opacity: number, skipUndo?: boolean): Promise<void> | undefined;
  isOpacityChangeInProgress(): false;
  changeDrawingColor(color: string): void;
}

declare module '../core/services' {
  interface ServiceMap {
    coloringService: ColoringService;
  }
}

const NO_COLOR = 'N/A';
const QUIET_TIME = 400;
const VERTEX_COLORS_TEMPLATE = '~currentDeployment/modules/central/templates/vertex-colors-modal.html';

/**
 * A picked region comes first: its owner is then the one target, whatever else is selected.
 */
const listTargets = (): SceneObject[] => {
  const owner = regionOwner();
  return owner ? [owner] : [...Services.threejsService.getSelectedObjects()];
};

/** Asks before the colours of vertices take the place of materials, or the other way round. */
async function askAboutVertexColors(kind: 'Enabling' | 'Disabling'): Promise<boolean> {
  const { dialogsHelper, localizationService, tutorialModeService } = Services;
  // During a tutorial nobody is asked, and the change counts as confirmed.
  if (tutorialModeService.isTutorialMode()) return true;
  // The resolver is taken out of the promise so that both buttons and Esc can settle it. The first
  // answer counts; later calls do nothing to a settled promise.
  let answer: (isConfirmed: boolean) => void = () => {};
  const answered = new Promise<boolean>((resolve) => {
    answer = resolve;
  });
  const dialog = dialogsHelper.openCustomDialog({
    modalId: 'vertex-colors-modal',
    templateUrl: VERTEX_COLORS_TEMPLATE,
    backdrop: false,
    keyboard: false,
    model: {
      message: localizationService.tryResolveString(`messages/confirmVertexColor${kind}`),
      question: localizationService.tryResolveString('messages/confirmVertexColorQuestion'),
      confirm: () => answer(true),
      cancel: () => answer(false),
    },
  });
  // The dialog is opened with its own keyboard handling off, so Esc is caught here and means
  // cancel. It is given back once an answer is there, before the dialog closes.
  const releaseKeyboard = takeKeyboard({ esc: () => answer(false) });
  const isConfirmed = await answered;
  releaseKeyboard();
  await dialog.close();
  return isConfirmed;
}

let question: Promise<boolean> | undefined;

/** Colours tried while the question is open wait for the same answer. */
function confirmVertexColors(kind: 'Enabling' | 'Disabling'): Promise<boolean> {
  // The open question is shared, so a second call gets the first one's answer even if its own kind
  // differs. Clearing it in finally lets the next call ask anew, also after a failure.
  question ??= askAboutVertexColors(kind).finally(() => {
    question = undefined;
  });
  return question;
}

/**
 * The edit is fetched through a function because it may have been reverted while the question was
 * open; the colour is then dropped instead of landing on an ended edit.
 */
async function colorRegion(mesh: Mesh, color: Color, getEdit: () => ColorEdit | undefined): Promise<void> {
  const points = pickedPoints();
  const wantsVertexColors = points.length > 0;
  // Picked points call for vertex colours, anything else for materials, and only a mismatch asks.
  // With faces picked on a mesh that shows vertex colours, true differs from false and the
  // question is 'Disabling'; with points picked on a mesh that shows materials it is 'Enabling'.
  if (mesh.areVertexColorsUsed() !== wantsVertexColors) {
    if (!(await confirmVertexColors(wantsVertexColors ? 'Enabling' : 'Disabling'))) return;
  }
  if (wantsVertexColors) getEdit()?.colorVertices(mesh, points, color);
  else getEdit()?.colorFaces(mesh, pickedFaces(mesh), color);
  Services.eventManagerService.objectTransformationCompleted();
}

/**
 * Each material slot weighs the same, however many faces use it: slots of (1, 0, 0) and (0, 0, 1)
 * add up to (1, 0, 1) and give (0.5, 0, 0.5). There must be at least one slot, as the sum is
 * divided by their number.
 */
function averageColor(meshes: readonly Mesh[]): Color {
  const sum = new Color(0);
  const slotColor = new Color();
  let count = 0;
  for (const mesh of meshes) {
    for (let slot = 0; slot < mesh.getMaterialCount(); slot++) {
      sum.add(slotColor.fromArray(mesh.getMaterialColors(), slot * COLORS_PER_SLOT));
      count++;
    }
  }
  return sum.multiplyScalar(1 / count);
}

/**
 * A region is asked first and answers alone, even if it has no colour. Otherwise the first
 * selected object that is not a mesh decides, and only a selection made of meshes is averaged.
 */
function readSelectionColor(): string {
  const { mainService, threejsService } = Services;
  if (regionOwner()) {
    const color = mainService.getTransformations()._regionParameters._selectionColor;
    return color ? `#${color.getHexString()}` : NO_COLOR;
  }
  const selected = threejsService.getSelectedObjects();
  for (const { geometry } of selected) if (!geometry.isMesh()) return `#${geometry.getColor().getHexString()}`;
  const meshes = selected.filter(isMesh);
  return meshes.length > 0 ? `#${averageColor(meshes).getHexString()}` : NO_COLOR;
}

/**
 * Recording and playing are checked apart: recording needs a colour change, while a playing
 * tutorial only needs the button, so its step is validated even when no colour was given.
 */
function recordForTutorial(change: ColorChangeData | undefined, buttonId?: string): void {
  const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
  if (change && recorder.getTutorialRecordingStatus()) {
    const purpose = 'change color of selected object';
    recorder.recordColorChange(change, 'colorPicker', 'colorPicker', purpose, 'objectColorPicker');
  }
  if (player.isTutorialMode() && buttonId) player.validateButtonPress(buttonId);
}

/** False when that failed; all is as before then, and the user knows. */
const keep = (edit: ColorEdit): Promise<boolean> =>
  longWork({
    text: 'messages/coloring',
    cancellable: false,
    quietTime: QUIET_TIME,
    run: () => edit.finish(),
    restore: () => edit.restore(),
  }).then(
    () => true,
    () => false,
  );

Services.addFactory('coloringService', () => {
  const colorChanged = new Delegate<[]>();
  // Undefined means that no edit is running; previews then do nothing.
  let edit: ColorEdit | undefined;
  // The latest preview on a region, kept so that finalizeColorChanges can wait for it while the
  // question is open.
  let coloring: Promise<void> | undefined;
  let selectionColor = NO_COLOR;
  const announce = () => Services.eventManagerService.objectTransformationCompleted();

  const service: ColoringService = {
    storeInitialState(start) {
      // The new edit must exist before the targets join, since joining stores how they look before
      // any preview. Objects that have already joined are skipped, so their first state stays the
      // one to return to.
      if (start) edit = new ColorEdit();
      edit?.join(listTargets());
    },
    setSelectionColor(text) {
      // Both "N/A" and a lone "#" end up empty and give false, while "#ff0000" leaves "ff0000". A
      // missing edit gives undefined instead, so false stands for an empty colour alone.
      const digits = text === NO_COLOR ? '' : text.replace(/^#/, '');
      if (!digits) return false;
      if (!edit) return undefined;
      const color = new Color(`#${digits}`);
      const owner = regionOwner();
      // The caller does not wait for a region's colour, so its errors are reported here. An owner
      // that is not a mesh is coloured as a whole below.
      if (owner && isMesh(owner)) coloring = colorRegion(owner, color, () => edit).catch(globalThis.reportAppError);
      else for (const object of listTargets()) edit.colorWhole(object, color);
      return undefined;
    },
    async finalizeColorChanges(_color, change, buttonId) {
      // Saved at once, the colour itself still waits for the user's answer.
      if (question) await coloring;
      // The edit is detached before the long work starts, so that a preview arriving meanwhile
      // cannot paint on it and a second call finds nothing to finish.
      const finished = edit;
      edit = undefined;
      if (!finished) return;
      const { hasColored } = finished;
      // Without any colour the edit is simply dropped and its history step never completed. If
      // keeping fails, the method ends here, and no change is recorded or announced.
      if (hasColored && !(await keep(finished))) return;
      Services.regionSelectionService.updateSelectionStates();
      service.manuallyRefreshSelectionColorsCache();
      recordForTutorial(hasColored ? change : undefined, buttonId);
      announce();
    },
    revertSelectionColor() {
      edit?.revert();
      edit = undefined;
      service.manuallyRefreshSelectionColorsCache();
      announce();
    },
    getSelectionColor(refresh) {
      if (refresh) service.manuallyRefreshSelectionColorsCache();
      return selectionColor;
    },
    manuallyRefreshSelectionColorsCache() {
      selectionColor = readSelectionColor();
    },
    getSelectionColorChangedEvent: () => colorChanged,
    getSelectionOpacity,
    hasSelectionOpacity,
    // The sense of the flag is turned round: the helper is told whether to take the undo step, not
    // whether to skip it.
    setSelectionOpacity: (opacity, skipUndo = false) => setSelectionOpacity(opacity, !skipUndo),
    isOpacityChangeInProgress: () => false,
    changeDrawingColor(text) {
      // The strict parser gets the digits without "#". The colour is only broadcast; a running
      // edit is not touched.
      const color = Services.colorsFactory.parseHexStrict(text.replace(/^#/, ''));
      Services.eventManagerService.Drawing.DrawingColorChanged.broadcast(color, false);
    },
  };
  return service;
});
