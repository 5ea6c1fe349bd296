import { Vector3 } from 'three';
import { THREEkv } from '../../kernel/base/namespace';
import type { PlainPoint } from '../../kernel/geometry/contracts';
import type { RulerPlane } from '../../kernel/gizmos/rulers/rulerMeasurements';
import { Services } from '../core/services';
import type { LayerFilter, PointerLike } from '../scene/pointer/interactionService';

/** Measures what the pointer is on, and what is being dragged. */
interface RulerService {
  rulerMouseMove: LayerFilter<'mousemove'>;
  /** Follows a drag or the point that is being drawn, whatever the pointer is on. */
  runMouseMoveEvent(event?: PointerLike, drawingPoint?: PlainPoint): void;
  /** The drag is over. */
  onMouseUp(): void;
  setRulerLabelVisibility(visible: boolean): void;
}

declare module '../core/services' {
  interface ServiceMap {
    rulerService: RulerService;
  }
}

interface Reading {
  /** Where the lines meet. */
  point: Vector3;
  /** What the labels say. */
  values: PlainPoint;
  plane: RulerPlane;
}

type LabelTurn = readonly [x: number, y: number, z: number];

const QUARTER = Math.PI / 2;
const PLANES: readonly RulerPlane[] = ['XZ', 'XY', 'YZ'];

/** Per quarter of the floor that the camera stands over: how the labels stand off the grid's edges, and face it. */
const SIDES: readonly { offsets: readonly LabelTurn[]; turns: readonly LabelTurn[] }[] = [
  {
    offsets: [
      [2.5, 0, -10],
      [7, 2.5, 0],
      [-10, 0, 2.5],
    ],
    turns: [
      [-QUARTER, 0, QUARTER],
      [0, 0, 0],
      [-QUARTER, 0, 0],
    ],
  },
  {
    offsets: [
      [-2.5, 0, -10],
      [0, 2.5, 7],
      [10, 0, 2.5],
    ],
    turns: [
      [-QUARTER, 0, -QUARTER],
      [0, -QUARTER, 0],
      [-QUARTER, 0, 0],
    ],
  },
  {
    offsets: [
      [2.5, 0, 10],
      [0, 2.5, -7],
      [-10, 0, -2.5],
    ],
    turns: [
      [-QUARTER, 0, QUARTER],
      [0, QUARTER, 0],
      [-QUARTER, 0, Math.PI],
    ],
  },
  {
    offsets: [
      [-2.5, 0, 10],
      [-7, 2.5, 0],
      [10, 0, -2.5],
    ],
    turns: [
      [-QUARTER, 0, -QUARTER],
      [0, Math.PI, 0],
      [-QUARTER, 0, Math.PI],
    ],
  },
];

const controllerOf = () => Services.mainService.getTransformations();

function isDrawing(): boolean {
  const { dynamicTransform } = Services.toolsAPI;
  return dynamicTransform.tryGetTypeId() === 'drawing' && !dynamicTransform.isPaused();
}

const isSplineToolActive = () => ['splineDrawing', 'splineMove'].includes(Services.toolsAPI.activeToolId() ?? '');

/** Of what is dragged or about to be. */
function readTransformation(): Reading | undefined {
  const { _transforming, _activeTransformation: set, _selectedGizmo, _ruler, _origin } = controllerOf();
  if (!set || !(_transforming || _selectedGizmo)) return undefined;
  const usesLine = _transforming && _ruler._transformationLine.visible;
  return { point: (usesLine ? _ruler._endPoint : _origin).clone(), values: set._dimensions, plane: 'XZ' };
}

/** Of the grid under the pointer, in whole steps. */
function readGrid(event: PointerLike | undefined): Reading | undefined {
  const { mainService, threejsService } = Services;
  if (!event) return undefined;
  const planes = PLANES.map((plane) => mainService.getGridIntersectionPlanes(THREEkv[plane]));
  const [hit] = threejsService.getIntersects(event, planes, false);
  if (!hit) return undefined;
  const step = mainService.getSnapValue();
  const point = hit.point.clone().divideScalar(step).round().multiplyScalar(step).addScalar(0);
  return { point, values: point, plane: PLANES[planes.indexOf(hit.object as (typeof planes)[number])] ?? 'XZ' };
}

/** The lines and labels that measure the workspace. */
class WorkspaceRuler {
  #quadrant = 0;
  isCameraMoving = false;

  constructor() {
    this.#turnLabels();
  }

  /** The labels lie on the edges that are nearest to the camera. */
  followCamera({ x, z }: PlainPoint): void {
    const quadrant = (x < 0 ? 1 : 0) + (z < 0 ? 2 : 0);
    if (quadrant === this.#quadrant) return;
    this.#quadrant = quadrant;
    this.#turnLabels();
  }

  update(event: PointerLike | undefined, drawingPoint?: PlainPoint): void {
    const { _ruler, _transforming } = controllerOf();
    const reading = this.#read(event, drawingPoint);
    if (!reading) {
      _ruler._measurements.clearLines();
      _ruler._measurements.clearLabels();
      return;
    }
    const grid = Services.mainService.getGrid();
    const { size, setFromOrigin } = grid;
    // Projects and drawings bring their own settings of the workspace.
    _ruler._measurements.visible = grid.getRulerPlanesVisibility();
    const low = setFromOrigin ? 0 : -size / 2;
    const placement = { ...reading, low, high: low + size, gridSize: size, quadrant: this.#quadrant };
    this.#placeLabels(reading, low, low + size, size / 200);
    _ruler._measurements.lay({ ...placement, isTransforming: _transforming });
    if (_transforming) this.#markLevelSides();
  }

  finish(): void {
    controllerOf()._ruler._measurements.clearLines();
  }

  #read(event: PointerLike | undefined, drawingPoint?: PlainPoint): Reading | undefined {
    if (isDrawing() && drawingPoint) {
      const { x, y, z } = drawingPoint;
      return { point: new Vector3(x, y, z), values: drawingPoint, plane: 'XZ' };
    }
    if (isSplineToolActive()) return { point: new Vector3(), values: new Vector3(), plane: 'XZ' };
    return readTransformation() ?? (this.isCameraMoving ? undefined : readGrid(event));
  }

  #turnLabels(): void {
    const { turns } = SIDES[this.#quadrant];
    for (const [index, label] of controllerOf()._ruler._measurements._labels.entries()) {
      label.rotation.set(...turns[index]);
    }
  }

  #placeLabels({ point, values, plane }: Reading, low: number, high: number, scale: number): void {
    const { _labels, _labelColor } = controllerOf()._ruler._measurements;
    const [edgeX, edgeZ] = [this.#quadrant % 2 === 1 ? low : high, this.#quadrant >= 2 ? low : high];
    const { x, y, z } = point;
    const standsAtX = plane === 'YZ' || (plane === 'XZ' && (this.#quadrant === 0 || this.#quadrant === 3));
    _labels[0].position.set(x, 0.1, edgeZ);
    _labels[1].position.set(standsAtX ? edgeX : x, y / 2, standsAtX ? z : edgeZ);
    _labels[2].position.set(edgeX, 0.1, z);
    const texts = [values.x, values.y, values.z].map((value) => (value + 0).toFixed(2));
    const unused = { XZ: -1, XY: 2, YZ: 0 }[plane];
    for (const [index, label] of _labels.entries()) {
      const [offsetX, offsetY, offsetZ] = SIDES[this.#quadrant].offsets[index];
      label.position.x += offsetX * scale;
      label.position.y += offsetY * scale;
      label.position.z += offsetZ * scale;
      label.scale.setScalar(scale);
      label.write(index === unused ? '' : texts[index], _labelColor);
    }
  }

  #markLevelSides(): void {
    const { snapService } = Services;
    const controller = controllerOf();
    const { own, others } = controller._ruler._measurements._helperCubes;
    own.place(snapService.getSurroundingBoxAlignmentPoints());
    others.place(snapService.getObjectsBoxesAlignmentPoints());
    controller.scaleMeasurements();
    snapService.intersectAlignmentCubes(others, own);
  }
}

Services.addFactory('rulerService', [
  'eventManagerService',
  'corvanePluginService',
  'rendererService',
  (events, plugins, { rendererContainer }): RulerService => {
    const ruler = new WorkspaceRuler();
    const hover = (event?: PointerLike) => {
      if (!controllerOf()._transforming && !isDrawing() && !isSplineToolActive()) ruler.update(event);
    };
    // A panel may change the workspace, or switch the ruler off.
    rendererContainer.addEventListener('mouseleave', () => hover());
    const subscriber = events.getSubscriber('services/rulerService');
    events.Transformation.CameraTransformationActive.subscribe(subscriber, (active) => {
      ruler.isCameraMoving = active;
    });
    events.Transformation.CameraTransformed.subscribe(subscriber, (_, camera) => ruler.followCamera(camera.position));
    const service: RulerService = {
      rulerMouseMove: (event) => hover(event),
      runMouseMoveEvent: (event, drawingPoint) => ruler.update(event, drawingPoint),
      onMouseUp: () => ruler.finish(),
      setRulerLabelVisibility(visible) {
        Services.mainService.getGrid().setRulerPlanesVisibility(visible);
        controllerOf()._ruler._measurements.visible = visible;
      },
    };
    const { show } = plugins.getPanelSettings('gridSettings');
    const isShown = typeof show !== 'object' || show === null || Reflect.get(show, 'measurements') !== false;
    service.setRulerLabelVisibility(isShown);
    return service;
  },
]);
