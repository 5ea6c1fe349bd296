import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { inTurn } from '../../core/turns';
import type { ShapeMode } from './pathTransforms';
import { kindOf, type PathKind, type ReshapePath } from './reshapePaths';
import { ReshapePointer } from './reshapePointer';
import { CONTROL_POINTS, ReshapeSession } from './reshapeSession';

/** What a shape button tells the panel that it stands in. */
export interface ShapeChoice {
  activeMode: ShapeMode | 'none';
  choosingStage: boolean;
}

interface ShapeButton {
  readonly mode: ShapeMode;
  isActive: boolean;
  isEnabled: boolean;
  inUse: boolean;
  readonly tooltipText: string;
  readonly hoverText: string;
  readonly iconClass: string;
  click(): void;
}

/** Turns the outline of what is picked of an object into lines, arcs, splines, rectangles and circles. */
interface ReshapeService {
  enableEvents(): void;
  clearEventsAndMeasurements(): void;
  cameraViewChanged(): void;
  regionSelectionChanged(): void;
  getOpenTransformations(model: ShapeChoice): ShapeButton[];
  getClosedTransformations(model: ShapeChoice): ShapeButton[];
  /** Takes the path's `selection` over. When no path is left, the region counts as changed. */
  selectSpecificPath(path: ReshapePath, highlight: boolean): void;
  /** True while presses drag control points, false while they pick paths. */
  getSelectionMode(): boolean;
  changeManualSelection(dragsControlPoints: boolean): void;
  getConnectSimilarFlag(): boolean;
  updateConnectSimilarFlag(connects: boolean): void;
  /** False while shapes lie across the view. */
  getPlaneFindingFlag(): boolean;
  updatePlaneFindingFlag(fits: boolean): void;
  /** Makes splines of the chosen open paths anew. */
  updateControlPointAmount(amount: number): void;
  getPaths(): ReshapePath[] | undefined;
  /** The chosen paths, whose `selection` it sets to false. */
  getSpecificPaths(): ReshapePath[];
  getClosedPathCounter(): number;
  getOpenPathCounter(): number;
  getUnresolvedPathCounter(): number;
}

declare module '../../core/services' {
  interface ServiceMap {
    reshapeService: ReshapeService;
  }
}

const ICONS: Readonly<Record<ShapeMode, string>> = {
  line: 'icon crv-icon-length',
  spline: 'icon crv-icon-drawing-splineDrawing',
  arc: 'icon crv-icon-drawing-arcDrawing_2points',
  rectangle: 'icon crv-icon-drawing-rectangleDrawing',
  circle: 'icon crv-icon-drawing-circleDrawing',
};

function makeButton(mode: ShapeMode, model: ShapeChoice, apply: (mode: ShapeMode) => void): ShapeButton {
  const name = text(`reshape/shapes/${mode}`);
  const click = () => {
    apply(mode);
    model.activeMode = mode;
    model.choosingStage = false;
  };
  return {
    mode,
    isActive: false,
    isEnabled: true,
    inUse: false,
    tooltipText: name,
    hoverText: name,
    iconClass: ICONS[mode],
    click,
  };
}

function followHistory(): void {
  if (!Services.mainService.isObjectSelectionModeOn()) Services.regionSelectionService.toggleVertexVisibility();
}

Services.addFactory('reshapeService', [
  'eventManagerService',
  'mainService',
  (events, main): ReshapeService => {
    const session = new ReshapeSession();
    const pointer = new ReshapePointer(session);
    const subscriber = events.getSubscriber('services/reshapeService');
    main.addToSceneHelpers(session.lines.holder);
    main.addToSceneHelpers(session.controls.holder);
    const count = (kind: PathKind) => session.paths?.filter((path) => kindOf(path) === kind).length ?? 0;
    const apply = (mode: ShapeMode) => {
      void inTurn(() => {
        session.resetMeasurements();
        session.applyShapeMode(mode);
        pointer.installMouseFilters();
      });
    };
    const buttons = (modes: ShapeMode[]) => (model: ShapeChoice) => modes.map((mode) => makeButton(mode, model, apply));
    return {
      enableEvents() {
        session.buildPaths();
        events.Central.UndoRedoUsed.subscribe(subscriber, followHistory);
      },
      clearEventsAndMeasurements() {
        session.forgetPaths();
        pointer.removeMouseFilters();
        pointer.dragsControlPoints = true;
        session.controlPointAmount = CONTROL_POINTS;
        events.Central.UndoRedoUsed.unsubscribe(subscriber);
      },
      cameraViewChanged: () => session.followCamera(),
      regionSelectionChanged: () => session.buildPaths(),
      getOpenTransformations: buttons(['line', 'spline', 'arc']),
      getClosedTransformations: buttons(['rectangle', 'circle']),
      selectSpecificPath: (path, highlight) => session.select(path, highlight),
      getSelectionMode: () => pointer.dragsControlPoints,
      changeManualSelection(dragsControlPoints) {
        pointer.dragsControlPoints = dragsControlPoints;
        pointer.installMouseFilters();
      },
      getConnectSimilarFlag: () => session.connectsSimilar,
      updateConnectSimilarFlag(connects) {
        session.connectsSimilar = connects;
      },
      getPlaneFindingFlag: () => session.fitsPlanes,
      updatePlaneFindingFlag: (fits) => session.setFitsPlanes(fits),
      updateControlPointAmount(amount) {
        session.controlPointAmount = amount;
        apply('spline');
      },
      getPaths: () => session.paths,
      getSpecificPaths() {
        for (const path of session.selected) path.selection = false;
        return session.selected;
      },
      getClosedPathCounter: () => count('closed'),
      getOpenPathCounter: () => count('open'),
      getUnresolvedPathCounter: () => count('unresolved'),
    };
  },
]);
