import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  Color,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Vector3,
} from 'three';
import {
  SELECTION_COLOR,
  TUTORIAL_HIGHLIGHT_COLOR_DESELECT,
  TUTORIAL_HIGHLIGHT_COLOR_SELECT,
  VERTEX_COLOR,
} from '../../base/constants';
import type { PlainPoint, SceneObject } from '../../geometry/contracts';
import { HiddenObject3D } from '../../geometry/hiddenObject3D';
import { readVertex } from '../../geometry/meshElements';
import { isVertexSelected } from '../../region/elements';
import { helperSizeFactor, markerScale } from '../../scene/markerScale';
import { listFreeVertices } from '../../scene/partTree';
import type { Viewport } from '../../scene/viewport';
import type { InteractionParameters } from '../interactionParameters';
import { createRegionParameters, type RegionParameters } from '../regionParameters';
import { type HoverRecord, snapHover } from '../snapping/hoverSnap';
import { FaceHighlight } from './faceHighlight';
import { MarkerPoints } from './markerPoints';

/** "small", "medium"; any other text is large. */
export type HelperSize = string;

const SNAPPED = 0xffff00;
const UNSNAPPED = 0x0000ff;
const HELPER_POINT = new Color(0xff0000);
const HOVER_DISTANCE = 230;

/** Which vertices show, as the last caller asked. */
interface ShownVertices {
  object: SceneObject;
  onlySelected: boolean;
  tutorialIds: Readonly<Record<number, boolean>>;
  tutorialDeselects: boolean;
}

function makeHoverLine(): LineSegments<BufferGeometry, LineBasicMaterial> {
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(6), 3));
  return new LineSegments(geometry, new LineBasicMaterial({ color: 0, transparent: true, depthTest: false }));
}

const tutorialColor = (deselects: boolean) =>
  deselects ? TUTORIAL_HIGHLIGHT_COLOR_DESELECT : TUTORIAL_HIGHLIGHT_COLOR_SELECT;

/** The markers by which the gizmos' controller shows vertices, sketches and what the pointer would snap to. */
export abstract class GizmoMarkers extends HiddenObject3D {
  abstract readonly _viewport: Viewport;
  readonly _regionParameters: RegionParameters = createRegionParameters();
  _interactionParameters: InteractionParameters = {};
  readonly _manualTransformationFirstPoint = new Vector3();
  /** Follows the pointer while a place is picked by hand. */
  readonly _hoverCube = new Mesh(
    new BoxGeometry(1.6, 1.6, 1.6),
    new MeshBasicMaterial({ color: UNSNAPPED, transparent: true, depthTest: false }),
  );
  readonly _hoverLine = makeHoverLine();
  readonly _hoverFace = new FaceHighlight();
  _intersectionData: HoverRecord | undefined;
  /** Whether the last hover gave a point that can be used. */
  _wasSnapped = false;
  readonly _vertexPoints = new MarkerPoints();
  _highlightedPointId: number | undefined;
  readonly _helperPoints = new MarkerPoints();
  _highlightedHelperPointId: number | undefined;
  _activeProfileIndex = -1;
  _helperSize: HelperSize = 'medium';
  readonly #hoverPoint = new Vector3();
  #shownVertices: ShownVertices | undefined;

  constructor() {
    super();
    for (const helper of [this._hoverCube, this._hoverLine]) {
      helper.renderOrder = 1;
      helper.visible = false;
    }
  }

  abstract updateCamera(): void;

  setHelperSize(size: HelperSize): void {
    this._helperSize = size;
  }

  /** Moves the marker to what the pointer is on, drawn to corners and middles. */
  highlightEvent(event: unknown): void {
    this._wasSnapped = this.#hover(event);
  }

  /** The same, with a line from the first of two points. */
  highlightEventWithLine(event: unknown): void {
    this.highlightEvent(event);
    const positions = this._hoverLine.geometry.getAttribute('position');
    for (const [index, { x, y, z }] of [this._manualTransformationFirstPoint, this.#hoverPoint].entries()) {
      positions.setXYZ(index, x, y, z);
    }
    positions.needsUpdate = true;
    this._hoverLine.geometry.computeBoundingSphere();
  }

  updateHoverCubeScales(): void {
    const camera = this._viewport.getActiveCamera();
    const scale = camera.inPerspectiveMode
      ? markerScale(camera, this._hoverCube, HOVER_DISTANCE)
      : Math.min(((camera._workspaceSize / 700) * 500) / (camera.zoom * 180), (6 * camera._workspaceSize) / 700);
    this._hoverCube.scale.setScalar(scale * helperSizeFactor(this._helperSize));
  }

  /** One dot per vertex, so that a dot's place is its vertex, though hidden parts show none; or only the selected ones. */
  showVertexVisualization(
    object: SceneObject,
    onlySelected = false,
    tutorialIds: Readonly<Record<number, boolean>> = {},
    tutorialDeselects = false,
  ): void {
    this.#shownVertices = { object, onlySelected, tutorialIds, tutorialDeselects };
    const { geometry, matrix } = object;
    const ids = onlySelected ? this._regionParameters._selectedVertexIds : undefined;
    this._vertexPoints.show(ids?.length ?? geometry.getVertexAmount(), 6, (point, index) => {
      const vertex = ids?.[index] ?? index;
      readVertex(geometry, vertex, point).applyMatrix4(matrix);
      if (onlySelected) return SELECTION_COLOR;
      const isSelected = isVertexSelected(object, vertex);
      if (tutorialIds[vertex] && isSelected === tutorialDeselects) return tutorialColor(tutorialDeselects);
      return isSelected ? SELECTION_COLOR : VERTEX_COLOR;
    });
    this._vertexPoints.keepOnly(!onlySelected && geometry.isMesh() ? listFreeVertices(geometry) : undefined);
    this._vertexPoints.userData.relatedObjectUUID = object.uuid;
    this.updateCamera();
  }

  /** Puts the dots that show on the new places of their vertices. */
  updateVertexVisualization(_pickingMode?: string): void {
    const shown = this.#shownVertices;
    if (!shown) return;
    this.showVertexVisualization(shown.object, shown.onlySelected, shown.tutorialIds, shown.tutorialDeselects);
  }

  hideVertexVisualization(): void {
    this._vertexPoints.visible = false;
  }

  removeVertexVisualization(): void {
    this.clearHighlightOnGivenPoint();
    this._vertexPoints.clearPoints();
    this.#shownVertices = undefined;
  }

  highlightOnGivenPoint(vertex: number, color: Color): void {
    this._vertexPoints.setColor(vertex, color);
    this._highlightedPointId = vertex;
  }

  highlightOnGivenPoints(vertices: readonly number[], color: Color): void {
    for (const vertex of vertices) this._vertexPoints.setColor(vertex, color);
  }

  clearHighlightOnGivenPoint(useTutorialColor?: boolean, tutorialDeselects = false): void {
    if (this._highlightedPointId === undefined) return;
    const color = useTutorialColor === true ? tutorialColor(tutorialDeselects) : VERTEX_COLOR;
    this._vertexPoints.setColor(this._highlightedPointId, color);
    this._highlightedPointId = undefined;
  }

  clearHighlightOnGivenPoints(object: SceneObject, vertices: readonly number[]): void {
    for (const vertex of vertices) {
      this._vertexPoints.setColor(vertex, isVertexSelected(object, vertex) ? SELECTION_COLOR : VERTEX_COLOR);
    }
  }

  updatePointsScales(): void {
    const factor = helperSizeFactor(this._helperSize);
    this._vertexPoints.followCamera(this._viewport.getActiveCamera(), 0.6, 4.5, factor);
  }

  /** One dot per sketch, at the positions given. */
  showHelperPointsVisualization(positions: readonly PlainPoint[], activeIndex: number): void {
    this._activeProfileIndex = activeIndex;
    this._helperPoints.show(positions.length, 4, (point, index) => {
      point.copy(positions[index]);
      return HELPER_POINT;
    });
    this.updateCamera();
  }

  updateActiveProfileHelperPoint(position: PlainPoint): void {
    if (this._activeProfileIndex >= 0) this._helperPoints.movePoint(this._activeProfileIndex, position);
  }

  clearHighlightOnGivenHelperPoint(): void {
    if (this._highlightedHelperPointId === undefined) return;
    this._helperPoints.setColor(this._highlightedHelperPointId, HELPER_POINT);
    this._highlightedHelperPointId = undefined;
  }

  updateHelperPointsScales(): void {
    const factor = helperSizeFactor(this._helperSize);
    this._helperPoints.followCamera(this._viewport.getActiveCamera(), 0.5, 3.5, factor);
  }

  hideHelperPointsVisualization(): void {
    this._helperPoints.visible = false;
  }

  removeHelperPointsVisualization(): void {
    this.clearHighlightOnGivenHelperPoint();
    this._helperPoints.clearPoints();
    this._activeProfileIndex = -1;
  }

  #hover(event: unknown): boolean {
    const { _intersectionTool: pick, _meshes = [] } = this._interactionParameters;
    if (!pick) return false;
    if (this.#hoverTutorialCube(event)) return true;
    const [hit] = pick(event, _meshes, false);
    if (!hit) {
      this._hoverCube.visible = false;
      return false;
    }
    const point = this.#hoverPoint.copy(hit.point);
    const faceId = hit.faceIndex ?? undefined;
    this._intersectionData = { object: hit.object, point, vertexId: -1, edgeId: -1, faceId, type: 'none' };
    const { highlighted, snapped } = snapHover(this._intersectionData, hit);
    this._hoverCube.material.color.set(highlighted ? SNAPPED : UNSNAPPED);
    this.#showHoverCube();
    return snapped;
  }

  /** A tutorial's own cube draws the marker to the place where the user is to click. */
  #hoverTutorialCube(event: unknown): boolean {
    const parameters = this._interactionParameters;
    const { _tutorialPreviewCube: cube, _tutorialMouseClickPoint: target } = parameters;
    if (!parameters._isTutorialMode || !cube) return false;
    const targets: readonly Object3D[] = [cube];
    const isHit = (parameters._intersectionTool?.(event, targets, false).length ?? 0) > 0;
    parameters._cleanCubeHighlight?.();
    if (!isHit || !target) return false;
    this.#hoverPoint.copy(target);
    parameters._highlightCube?.();
    this.#showHoverCube();
    return true;
  }

  #showHoverCube(): void {
    this._hoverCube.position.copy(this.#hoverPoint);
    this._hoverCube.visible = true;
    this.updateHoverCubeScales();
  }
}
