/*
 * Lays the faces of the edited objects out as flat islands over a picture of the texture and lets
 * the pointer change that layout. A session object exists while the layout is open, and at most
 * one gesture holds the pointer; beginning another ends the former first. Edits of islands end in
 * the session's applyLayout, which writes their places back as coordinates. Seam records live
 * outside the session, so seams can be edited and restored while the layout is closed. prepareData
 * has to come first, since it brings the objects and builds those records; activate then opens the
 * session, and deactivate and removePreviews take down what each of the two set up.
 */
import type { CatalogueEntry } from '../../../kernel/materials/imageMaps';
import type { IslandTransformation } from '../../../kernel/uv/islandDeforming';
import type { UnwrappingPreview, UnwrappingPreviewData } from '../../../kernel/uv/unwrappingPreview';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { PointerLike } from '../../scene/pointer/interactionService';
import type { Corners } from '../../selection/frustumSelectionService';
import { longWork } from '../../tools/longWork';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { MaterialRecord } from '../material/materialRecords';
import { EdgeAligning } from './unwrapping/edgeAligning';
import { type EditedObjects, findObject } from './unwrapping/editedObjects';
import { isOnLayout, Looking, type OpenLayout } from './unwrapping/editing';
import { collectFaceGroups, type IslandCounts } from './unwrapping/faceGroups';
import { HandleDrag } from './unwrapping/handleDrag';
import { packIslands, unwrapIslands } from './unwrapping/islandPlacing';
import { type FaceGroupData, IslandSet, readGizmoSize } from './unwrapping/islandSet';
import { drawLayout, type LayoutImageOptions } from './unwrapping/layoutImage';
import { LayoutView } from './unwrapping/layoutView';
import { PartSelection } from './unwrapping/partSelection';
import { SeamEditing, seamLine } from './unwrapping/seamEditing';
import { SeamRecords, type SeamsData } from './unwrapping/seamRecords';
import { type PicturePlacement, TexturePicture } from './unwrapping/texturePicture';

/** What a stroke of the Material tool keeps of the layout. Islands and picture only while it is open. */
export interface UvUnwrappingUndoData {
  /**
   * False while the layout is closed as well, so it does not tell whether one was open; the null
   * data below does.
   */
  currentUVUsed: boolean;
  previewMode: boolean;
  loopFinding: boolean;
  /**
   * Null exactly when no layout was open. With this or facesGroupsData missing, applyUndoRedoData
   * closes the layout instead of restoring it.
   */
  previewObjectsData: UnwrappingPreviewData[] | null;
  previewTextureData: PicturePlacement | null;
  facesGroupsData: FaceGroupData[] | null;
  /**
   * An empty object when the layout was closed, never null.
   */
  materialProfileCountData: IslandCounts;
  /**
   * Filled even when the layout was closed, because seams do not belong to the session.
   */
  seamsData: SeamsData;
  /** What a recorded lesson knows of the seams, while clicks change them. */
  recordedSeams: SeamsData | null;
}

/** One island in the list of the panel. */
export interface ListedIsland {
  label: string;
  value: string;
  /**
   * Whether the island is visible. On the way back it is matched by its place in the list, not by
   * its name, so the order must be kept.
   */
  selected: boolean;
  highlighted: boolean;
}

/** How the layout is opened. */
interface LayoutRequest {
  /** After each finished edit. */
  onEdit(): void;
  texture: CatalogueEntry;
  /** The faces lie as their coordinates say; else they are cut at the seams and laid flat anew. */
  currentUVs: boolean;
  /** It is only looked at. */
  previewOnly: boolean;
  colorProfiles: boolean;
}

/** The faces of the edited objects, laid out flat over the texture beside the model. */
interface UvUnwrappingService {
  isActive(): boolean;
  /** The Material tool has opened with these looks. */
  prepareData(materials: readonly MaterialRecord[], edited: EditedObjects): void;
  /** False when the faces could not be laid out; the user is told. */
  activate(materials: readonly MaterialRecord[], request: LayoutRequest): Promise<boolean>;
  deactivate(): void;
  removePreviews(): void;

  /** Packs the visible islands close together, `margin` tenths of the texture apart. */
  packUV(margin: number): Promise<void>;
  /** Lays the visible islands out in a grid over the texture. */
  simplePacking(): void;
  updateProfilesFromFaceUV(): void;
  moveToTextureCenter(): void;
  fitToTexture(): void;
  getImage(options?: LayoutImageOptions): Promise<Blob>;

  getProfilesList(): ListedIsland[];
  updateProfilesFromList(list: readonly ListedIsland[]): void;
  updateProfileColors(on: boolean): void;
  getPreviewObjects(): readonly UnwrappingPreview[];
  setActiveTransformation(name: IslandTransformation): void;
  getActiveTransformation(): IslandTransformation;
  setVisibleGizmos(kind: 'profile' | 'texture'): void;

  showSeamsPreviev(): void;
  hideSeamsPreviev(): void;
  removeSeams(): void;
  /** `onEdit` follows each click that has changed a seam. */
  enableSelectionForSeams(onEdit: () => void): void;
  disableSelectionForSeams(): void;
  finalizeSeamsAdding(): void;
  setLoopFinding(on: boolean, isChangedByUser: boolean): void;

  enableSelectionForSplit(): void;
  disableSelectionForSplit(): void;
  /** False when no island had both chosen and other faces. */
  splitSelectedRegions(): boolean;
  isUnwrappingPartSelectionActive(): boolean;
  isMouseOnViewport0(event: PointerLike): boolean;
  handleFrustumSelection(...corners: Corners): void;

  enableSelectionForRotate(done: () => void): void;
  disableSelectionForRotate(): void;

  getUndoRedoData(): UvUnwrappingUndoData;
  applyUndoRedoData(
    data: UvUnwrappingUndoData,
    request: Omit<LayoutRequest, 'currentUVs' | 'previewOnly'>,
  ): Promise<void>;

  invokeSeamsEditFromTutorialAutoPlaying(): void;
  invokeRegionsSelectionFromTutorialAutoPlaying(): void;
  invokeClickOnUnwrappedDetailFromTutorialAutoPlaying(): void;
  invokeDragDetailFromTutorialAutoPlaying(): void;
  setTutorialClickOnProfileDetailPreview(island: number, regionType: string, edgeId?: number): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    uvUnwrappingService: UvUnwrappingService;
  }
}

/**
 * One key for all subscriptions made here; unsubscribing must name the same key, so each event can
 * carry just one handler of this service.
 */
const SUBSCRIBER = 'services/uvUnwrappingService';

/** While the layout is open. */
interface Session extends OpenLayout {
  picture: TexturePicture;
  view: LayoutView;
  /**
   * Both flags are kept to be given back in the undo data; previewOnly also decides which gesture
   * the pointer falls back to.
   */
  currentUVs: boolean;
  previewOnly: boolean;
}

/** What the pointer does; one at a time. */
type Gesture = Looking | HandleDrag | SeamEditing | PartSelection | EdgeAligning;

class UvLayout implements UvUnwrappingService {
  /**
   * Stands in until prepareData is called, so that the seam records below have an object to start
   * from, with no objects in it.
   */
  #edited: EditedObjects = { objects: [], pickedFaces: undefined, editFaceUVs: () => new Float32Array(0) };
  /**
   * Field initialisers run from top to bottom, so this line must stay below #edited.
   */
  #seams = new SeamRecords(this.#edited, []);
  /**
   * Undefined means closed; methods that need a layout return early on it, and getImage throws.
   */
  #session: Session | undefined;
  /**
   * Can be set without a session: seam editing also runs while the layout is closed. The other
   * gestures need an open one.
   */
  #gesture: Gesture | undefined;
  /**
   * Handed to SeamEditing as a function, so a change takes hold in a gesture that is already
   * running. Closing the layout sets it back to false.
   */
  #loopFinding = false;
  /**
   * This and the gizmo mode outlast the session, so a layout opened later starts with the handles
   * chosen before.
   */
  #transformation: IslandTransformation = 'move';
  #gizmoMode: 'profile' | 'texture' = 'profile';

  isActive = (): boolean => this.#session !== undefined;

  /**
   * Builds new seam records for these objects and puts the hidden seam line into the preview
   * helper. removePreviews is its counterpart and has to follow when the tool closes, or the line
   * and the subscription stay behind.
   */
  prepareData(materials: readonly MaterialRecord[], edited: EditedObjects): void {
    const { mainService, eventManagerService } = Services;
    this.#edited = edited;
    this.#seams = new SeamRecords(edited, materials);
    const helper = mainService.getPreviewHelper();
    const line = seamLine();
    line.material.linewidth = 4;
    line.renderOrder = 1;
    line.visible = false;
    helper.add(line);
    helper.visible = true;
    this.updateLineResolutions();
    eventManagerService.Viewport.DimensionsChanged.subscribe(SUBSCRIBER, () => this.updateLineResolutions());
  }

  /**
   * Groups the faces, lays them out, loads the picture and only then opens the session. While this
   * runs no layout is open, so isActive stays false until the end. With currentUVs the islands are
   * read from the coordinates and nothing is written back; without it they are cut at the seams,
   * and the result is written unless it is only looked at.
   */
  async activate(materials: readonly MaterialRecord[], request: LayoutRequest): Promise<boolean> {
    // The former layout goes first, so a failure further down leaves the layout closed rather than
    // showing the old islands.
    this.deactivate();
    const { currentUVs, previewOnly, texture } = request;
    const run = async (): Promise<boolean> => {
      // Handed to collectFaceGroups first and then to the IslandSet, so both work with the same
      // object; the arguments are evaluated before the constructor runs.
      const counts: IslandCounts = {};
      const grouping = { edited: this.#edited, seams: this.#seams, ...request };
      const islands = new IslandSet(this.#edited, collectFaceGroups(materials, counts, grouping), counts);
      try {
        if (currentUVs) islands.addFromUVs();
        else await unwrapIslands(islands, this.#seams);
        // Awaited before the islands are arranged, because the grid and the writing both need the
        // rectangle of the picture.
        const picture = await TexturePicture.load(texture);
        // For a preview the islands are laid flat too, but this block is passed over, so no
        // coordinates of the edited objects are written from here.
        if (!currentUVs && !previewOnly) {
          islands.arrangeInGrid(picture.rectangle);
          islands.writeUVs(picture.rectangle);
        }
        this.#open(islands, picture, request);
        return true;
      } catch (error) {
        // No session owns the islands yet when laying out or loading fails, so deactivate would
        // not release them.
        islands.release();
        globalThis.reportAppError(error);
        warn('material/uv/cannotUnwrap');
        return false;
      }
    };
    return longWork({ text: 'material/uv/preparing', cancellable: false, run });
  }

  /**
   * Can be called when nothing is open: it still ends a running seam gesture and switches loop
   * finding off, then returns.
   */
  deactivate(): void {
    // The gesture may hold the session, so it has to leave while islands, picture and view still
    // exist.
    this.#leaveGesture();
    this.#loopFinding = false;
    const session = this.#session;
    if (!session) return;
    // Cleared before the parts are taken down, so a handler that runs meanwhile finds the layout
    // closed.
    this.#session = undefined;
    const { Transformation, Tutorial } = Services.eventManagerService;
    Transformation.CameraTransformed.unsubscribe(SUBSCRIBER);
    Tutorial.TutorialActiveStepChanged.unsubscribe(SUBSCRIBER);
    Tutorial.AvailableUnwrappingSelectionChanged.unsubscribe(SUBSCRIBER);
    session.picture.remove();
    session.islands.release();
    session.view.leave();
  }

  /**
   * Takes back what prepareData added. The subscriptions of an open layout are not touched here;
   * those end in deactivate.
   */
  removePreviews(): void {
    const { mainService, eventManagerService } = Services;
    this.#seams.clearHighlight();
    const helper = mainService.getPreviewHelper();
    helper.remove(seamLine());
    helper.visible = false;
    eventManagerService.Viewport.DimensionsChanged.unsubscribe(SUBSCRIBER);
  }

  // Layout

  async packUV(margin: number): Promise<void> {
    // Without an open layout nothing happens and no waiting message is shown. A failure is
    // reported and told to the user, but the returned promise does not reject for it.
    const session = this.#session;
    if (!session) return;
    const run = async (): Promise<void> => {
      try {
        await packIslands(session.islands, this.#edited, margin);
        // The islands are rebuilt from the coordinates after packing, which also sends the picture
        // back to its first place.
        this.updateProfilesFromFaceUV();
      } catch (error) {
        globalThis.reportAppError(error);
        warn('material/uv/cannotPack');
      }
    };
    await longWork({ text: 'material/uv/packing', cancellable: false, run });
  }

  /**
   * The grid changes the islands in the view; the coordinates follow only with applyLayout, which
   * is given just the visible ones.
   */
  simplePacking(): void {
    const session = this.#session;
    if (!session) return;
    session.islands.arrangeInGrid(session.picture.rectangle);
    session.applyLayout(session.islands.listVisible());
  }

  /** The islands are read for the picture's first place, so it returns there. */
  updateProfilesFromFaceUV(): void {
    // The picture has to be back before the islands are read, or they would be set against a
    // rectangle that has been moved. Each call does nothing without a session.
    this.#session?.picture.place();
    this.#session?.islands.rebuildFromUVs();
    this.#refreshHandles();
  }

  /**
   * Every visible island gets the same position, the middle of the picture as it is placed now, so
   * several of them come to lie over one another. Baking follows each change, before the
   * coordinates are written for all of them together.
   */
  moveToTextureCenter(): void {
    this.#editVisible(({ islands, picture }, island) => {
      islands.previews[island].profile.position.set(picture.placement.x, 0, picture.placement.z);
      islands.previews[island].bake();
    });
  }

  fitToTexture(): void {
    this.#editVisible(({ islands, picture }, island) => {
      // Read from the picture's present rectangle, so the fit follows a picture that was scaled.
      // Width and height are the same length, as the picture's area is described by one side.
      const { side } = picture.rectangle;
      islands.fit(island, side, side);
    });
  }

  async getImage(options: LayoutImageOptions = {}): Promise<Blob> {
    // The method is async, so a caller gets a rejected promise here, not an exception at the call.
    if (!this.#session) throw new Error('No object is unwrapped.');
    return drawLayout(this.#session.islands, this.#session.picture.rectangle, options);
  }

  // Islands

  getProfilesList = (): ListedIsland[] =>
    (this.#session?.islands.faceGroups ?? []).map(({ name, isVisible }) => ({
      label: name,
      value: name,
      selected: isVisible,
      highlighted: false,
    }));

  /**
   * The entries are matched to islands by index. If the number of islands has changed since the
   * list was made, the whole list is dropped, because its indices would point at other islands.
   */
  updateProfilesFromList(list: readonly ListedIsland[]): void {
    const islands = this.#session?.islands;
    if (!islands || islands.faceGroups.length !== list.length) return;
    for (const [island, { selected }] of list.entries()) islands.setVisible(island, selected);
  }

  updateProfileColors(on: boolean): void {
    this.#session?.islands.showColors(on);
  }

  getPreviewObjects = (): readonly UnwrappingPreview[] => this.#session?.islands.previews ?? [];

  /**
   * A running HandleDrag reads the transformation through a getter, so only the handles are
   * refreshed and the gesture goes on. The choice is kept even while the layout is closed.
   */
  setActiveTransformation(name: IslandTransformation): void {
    this.#transformation = name;
    this.#refreshHandles();
  }

  getActiveTransformation = (): IslandTransformation => this.#transformation;

  setVisibleGizmos(kind: 'profile' | 'texture'): void {
    this.#gizmoMode = kind;
    this.#refreshHandles();
  }

  // Seams

  showSeamsPreviev(): void {
    if (!this.isActive()) this.#seams.highlight();
  }

  hideSeamsPreviev(): void {
    this.#seams.clearHighlight();
  }

  /**
   * Works in any gesture and also with the layout closed. Only seam editing keeps a record of its
   * own that must be told to forget.
   */
  removeSeams(): void {
    this.#seams.removeAll();
    // The button has a step of its own in a recorded lesson.
    if (this.#gesture instanceof SeamEditing) this.#gesture.forgetRecorded();
  }

  /**
   * The copy is the state before the first click; SeamEditing keeps it as what a recording already
   * knows, apart from the live records that the clicks change.
   */
  enableSelectionForSeams(onEdit: () => void): void {
    this.#editSeams(onEdit, this.#seams.copy());
  }

  /**
   * Does nothing when another gesture is running, so a late call cannot end splitting or turning
   * by mistake. The counterparts for splitting and turning are guarded likewise.
   */
  disableSelectionForSeams(): void {
    if (this.#gesture instanceof SeamEditing) this.#returnToHandles();
  }

  /**
   * Recording must come before the gesture ends, since the gesture holds what was recorded so far
   * and is dropped on return to the handles.
   */
  finalizeSeamsAdding(): void {
    if (this.#gesture instanceof SeamEditing) this.#gesture.record();
    this.disableSelectionForSeams();
  }

  setLoopFinding(on: boolean, isChangedByUser: boolean): void {
    this.#loopFinding = on;
    // The flag is set in any case; the recording is touched only when the user switched during
    // seam editing. Switching on records the clicks up to then, switching off makes the gesture
    // forget its record.
    if (!isChangedByUser || !(this.#gesture instanceof SeamEditing)) return;
    if (on) this.#gesture.record();
    else this.#gesture.forgetRecorded();
  }

  // Parts

  enableSelectionForSplit(): void {
    const session = this.#session;
    if (session) this.#enter(() => new PartSelection(session));
  }

  disableSelectionForSplit(): void {
    if (this.#gesture instanceof PartSelection) this.#returnToHandles();
  }

  /**
   * Ends part selection whether or not anything was split, and answers whether the islands were.
   * Without a session, parts stays undefined and the answer is false.
   */
  splitSelectedRegions(): boolean {
    const { tutorialRecordService: recorder } = Services;
    const session = this.#session;
    const parts = session?.islands.split();
    if (session && parts) {
      // The new islands are read from the coordinates, for the picture's first place.
      session.picture.place();
      if (recorder.getTutorialRecordingStatus()) recorder.recordUnwrappingSelection(parts);
    }
    this.disableSelectionForSplit();
    this.#refreshHandles();
    // Last of all, so that the caller's onEdit finds the new islands, the picture in its place and
    // the handles shown. It is left out when nothing was split.
    if (parts) session?.finishEdit();
    return parts !== undefined;
  }

  isUnwrappingPartSelectionActive = (): boolean => this.#gesture instanceof PartSelection;

  isMouseOnViewport0 = isOnLayout;

  handleFrustumSelection(...corners: Corners): void {
    if (this.#gesture instanceof PartSelection) this.#gesture.pick(...corners);
  }

  // Turning

  enableSelectionForRotate(done: () => void): void {
    const session = this.#session;
    if (!session) return;
    // Given to EdgeAligning to call at its end. The gesture is left before done runs, so the
    // caller finds the drag handles back and may begin something else.
    const finish = () => {
      this.disableSelectionForRotate();
      done();
    };
    this.#enter(() => new EdgeAligning(session, finish));
  }

  disableSelectionForRotate(): void {
    if (this.#gesture instanceof EdgeAligning) this.#returnToHandles();
  }

  // History

  getUndoRedoData(): UvUnwrappingUndoData {
    // Can be asked in any state. Placement and counts are copied and the previews serialized, so
    // later edits do not reach into a stored stroke through these.
    const session = this.#session;
    return {
      currentUVUsed: session?.currentUVs ?? false,
      previewMode: session?.previewOnly ?? false,
      loopFinding: this.#loopFinding,
      previewObjectsData: session?.islands.previews.map((preview) => preview.serialize()) ?? null,
      previewTextureData: session ? { ...session.picture.placement } : null,
      facesGroupsData: session?.islands.describeGroups() ?? null,
      materialProfileCountData: { ...session?.islands.counts },
      seamsData: this.#seams.copy(),
      recordedSeams: this.#gesture instanceof SeamEditing ? this.#gesture.recorded : null,
    };
  }

  /** Opens or closes the layout as it was then; no faces are laid flat anew for that. */
  async applyUndoRedoData(
    data: UvUnwrappingUndoData,
    request: Omit<LayoutRequest, 'currentUVs' | 'previewOnly'>,
  ): Promise<void> {
    const { previewObjectsData, previewTextureData, facesGroupsData, currentUVUsed, previewMode } = data;
    this.#seams.clearHighlight();
    // Ends the running gesture before islands and seams are exchanged beneath it; seam editing is
    // begun anew further down if it was on at that time.
    this.#returnToHandles();
    if (!previewObjectsData || !facesGroupsData) this.deactivate();
    else {
      // A layout that is already open is kept and only refilled, which saves loading the picture
      // again.
      if (!this.#session) {
        const picture = await TexturePicture.load(request.texture);
        const layout = { ...request, currentUVs: currentUVUsed, previewOnly: previewMode };
        // Begins without any face groups; restore fills it from the stored data right after.
        this.#open(new IslandSet(this.#edited), picture, layout);
      }
      this.#session?.islands.restore(facesGroupsData, previewObjectsData, data.materialProfileCountData);
      if (previewTextureData) this.#session?.picture.place(previewTextureData);
    }
    // Must follow the branches above, because deactivate sets loop finding to false.
    this.#loopFinding = data.loopFinding;
    // Runs for a closed layout too. It comes before seam editing starts again, so the gesture
    // begins with the restored records.
    this.#seams.restore(data.seamsData);
    // Starts from the stored record rather than from a fresh copy of the seams. If two seams were
    // clicked but not yet recorded, the gesture still knows them as unrecorded after an undo.
    if (data.recordedSeams) this.#editSeams(request.onEdit, data.recordedSeams);
    this.#refreshHandles();
    this.updateLineResolutions();
  }

  // Tutorials

  invokeSeamsEditFromTutorialAutoPlaying(): void {
    const { tutorialModeService: player } = Services;
    const data = player.getActiveStepData('seamsEdit');
    const uuid = data && player.getActiveTutorial()?.getObjectUUID(data.objectKey);
    const mesh = uuid ? findObject(this.#edited, uuid) : undefined;
    // Returns quietly when the active step has no seam data or its object is not among the edited
    // ones.
    if (!data || !mesh) return;
    // A loop is played as a toggle through the running gesture, so it needs seam editing to be on;
    // a plain selection writes to the records directly and then has them validated.
    if (data.isLoop) {
      if (this.#gesture instanceof SeamEditing)
        this.#gesture.toggle(mesh, Number(data.loopEdgeId), player.getFaceIdForLoopSeamsSelection());
      return;
    }
    // The old highlight goes before the seams change and is drawn again afterwards, so the view
    // shows the changed set.
    this.#seams.clearHighlight();
    this.#seams.set(mesh, (data.selection ?? []).map(Number), data.type === 'select');
    this.#seams.highlight();
    player.validateSeamsSelection(this.#seams.records);
  }

  invokeRegionsSelectionFromTutorialAutoPlaying(): void {
    if (this.#gesture instanceof PartSelection) this.#gesture.play();
  }

  invokeClickOnUnwrappedDetailFromTutorialAutoPlaying(): void {
    if (this.#gesture instanceof EdgeAligning) this.#gesture.play();
  }

  invokeDragDetailFromTutorialAutoPlaying(): void {
    if (this.#gesture instanceof HandleDrag) this.#gesture.play();
  }

  /**
   * Only an edge can be marked, and only while turning by an edge is on; other region types and a
   * missing edge number are ignored. An edge number of 0 counts as given.
   */
  setTutorialClickOnProfileDetailPreview(island: number, regionType: string, edgeId?: number): void {
    if (this.#gesture instanceof EdgeAligning && regionType === 'edge' && edgeId !== undefined)
      this.#gesture.markAskedEdge(island, edgeId);
  }

  // Inside

  #open(islands: IslandSet, picture: TexturePicture, request: LayoutRequest): void {
    // Ties islands and picture into one session and connects it to the camera and tutorial events.
    // The picture becomes a child of the islands' group, so adding the group to the view brings
    // both.
    const { mainService, eventManagerService } = Services;
    islands.group.add(picture.image);
    mainService.addToUnwrappingPreviewHelpers(islands.group);
    this.#session = {
      islands,
      picture,
      view: new LayoutView(),
      currentUVs: request.currentUVs,
      previewOnly: request.previewOnly,
      // Reads the rectangle at each call, so coordinates are written for the place the picture has
      // at that moment.
      applyLayout: (changed) => islands.writeUVs(picture.rectangle, changed),
      finishEdit: () => request.onEdit(),
    };
    const { Transformation, Tutorial } = eventManagerService;
    Transformation.CameraTransformed.subscribe(SUBSCRIBER, () => this.#scaleHandles());
    Tutorial.TutorialActiveStepChanged.subscribe(SUBSCRIBER, () => this.#markAskedHandle());
    Tutorial.AvailableUnwrappingSelectionChanged.subscribe(SUBSCRIBER, () => {
      if (this.#gesture instanceof PartSelection) this.#gesture.markAskedFaces();
    });
    // Needs the session that was set above: without one it would choose no gesture and show no
    // handles.
    this.#returnToHandles();
    this.updateLineResolutions();
  }

  /**
   * Asks for no session, so seams can be edited on the model alone.
   */
  #editSeams(onEdit: () => void, recorded: SeamsData): void {
    const isLoopFinding = () => this.#loopFinding;
    this.#enter(() => new SeamEditing(this.#edited, this.#seams, { isLoopFinding, onEdit, recorded }));
  }

  /** Every way of editing ends before the next begins. */
  #enter(begin: () => Gesture): void {
    // The former gesture leaves before begin is called. That is why callers pass a function and
    // not a finished gesture, whose constructor would run while the old one still holds the
    // pointer.
    this.#leaveGesture();
    this.#gesture = begin();
    this.#refreshHandles();
    this.updateLineResolutions();
  }

  /**
   * The field is emptied before leave is called, so anything leave sets off finds no gesture
   * running and cannot end it twice.
   */
  #leaveGesture(): void {
    const gesture = this.#gesture;
    this.#gesture = undefined;
    gesture?.leave();
  }

  /**
   * Chooses the resting state: no gesture without a session, Looking for a layout that is only
   * looked at, otherwise dragging by handles.
   */
  #returnToHandles(): void {
    this.#leaveGesture();
    const session = this.#session;
    if (session?.previewOnly) this.#gesture = new Looking();
    else if (session) {
      // Inside the getters below, this is the options object, so the private fields of the layout
      // are reached through these arrow functions. The gesture thus sees every later change of the
      // two choices.
      const [readTransformation, readGizmoMode] = [() => this.#transformation, () => this.#gizmoMode];
      this.#gesture = new HandleDrag(session, {
        get transformation() {
          return readTransformation();
        },
        get isPictureHeld() {
          return readGizmoMode() === 'texture';
        },
      });
    }
    this.#refreshHandles();
  }

  /**
   * Shows handles on the islands or on the picture, never on both, and none while another gesture
   * runs. With 'move' and 'profile' the islands get 'move' and the picture false; with 'texture'
   * the islands get undefined and the picture true; during seam editing it is undefined and false.
   */
  #refreshHandles(): void {
    const session = this.#session;
    if (!session) return;
    const isOffered = this.#gesture instanceof HandleDrag;
    const isPictureHeld = this.#gizmoMode === 'texture';
    session.islands.showHandles(isOffered && !isPictureHeld ? this.#transformation : undefined);
    session.picture.showHandles(isOffered && isPictureHeld);
    this.#scaleHandles();
    this.#markAskedHandle();
  }

  /**
   * Called again at each camera change, and also after handles are shown, so that new ones get
   * their size without waiting for the camera to move.
   */
  #scaleHandles(): void {
    const { camera } = Services.mainService.getViewport().views[0];
    this.#session?.islands.scaleHandles();
    this.#session?.picture.scaleHandles(camera, readGizmoSize());
  }

  #markAskedHandle(): void {
    if (isTutorialPlaying() && this.#gesture instanceof HandleDrag) this.#gesture.markAskedHandle();
  }

  /**
   * Edits each visible island and writes the coordinates once at the end, for just those islands.
   * The list is taken before the loop, so all of them are judged visible by the same state.
   */
  #editVisible(edit: (session: Session, island: number) => void): void {
    const session = this.#session;
    if (!session) return;
    const visible = session.islands.listVisible();
    for (const island of visible) edit(session, island);
    session.applyLayout(visible);
  }

  /**
   * Wide lines are measured in pixels, so their material has to know the size of the area it is
   * drawn on. Called on each change of the canvas, and whenever a gesture begins, since its lines
   * may be new.
   */
  updateLineResolutions(): void {
    const { width, height } = Services.rendererService.canvas;
    seamLine().material.resolution.set(width, height);
    Services.tutorialVisualizationHelperService.updateMaterialResolution();
    if (!(this.#gesture instanceof EdgeAligning)) return;
    const share = Services.mainService.getViewport().views[0].width;
    // These lines lie in the first view, which takes only a share of the canvas. With a canvas of
    // 1600 by 900 and a share of 0.5 they get 800 by 900; the full width would distort their
    // thickness.
    for (const { line } of this.#gesture.lines) line.material.resolution.set(width * share, height);
  }
}

Services.addFactory('uvUnwrappingService', (): UvUnwrappingService => new UvLayout());
