import { Color, type ColorRepresentation, type Vector3 } from 'three';
import { endsInObject } from '../../kernel/details/edgeMemory';
import type { PlainPoint, SceneObject } from '../../kernel/geometry/contracts';
import { placeInScene } from '../../kernel/geometry/meshElements';
import { BufferProfileGeometry, type ProfileGeometry } from '../../kernel/geometry/sketch/profileGeometry';
import type { WideLine } from '../../kernel/scene/previewHelper';
import { createWireGeometry } from '../../kernel/scene/wireGeometry';
import { Services } from '../core/services';

/** Shows the learner where to act. Points are in the world. */
interface TutorialVisualizationHelperService {
  /** The cube marks where to click, to drop or to move to. */
  showPreviewCube(point: PlainPoint): void;
  hidePreviewCube(): void;
  /** While the pointer is on it. */
  highlightCube(): void;
  cleanCubeHighlight(): void;

  /** The thin line marks the way of a drag. */
  setPreviewLine(start: PlainPoint, end: PlainPoint): void;
  showPreviewLine(): void;
  hidePreviewLine(): void;
  highlightLine(): void;
  clearLineHighlight(): void;

  /** The thick line marks the one edge to click or to drag; it shows at once. */
  setHighlightEdgeLine(object: SceneObject, edgeId: number): void;
  highlightEdge(): void;
  clearEdgeHighlight(): void;
  hideEdgeHighlightLine(): void;

  /** Marks seams: those to add for the type "select", else those to remove. */
  setEdgesLine(uuid: string, edgeIds: readonly number[], type: string): void;
  showEdgesLine(): void;
  hideEdgesLine(): void;

  updateMaterialResolution(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    tutorialVisualizationHelperService: TutorialVisualizationHelperService;
  }
}

const PREVIEW_COLOR = 0xff1493;
const POINTED_COLOR = 0x00ff00;
const REMOVAL_COLOR = 0xff7a7c;
const CUBE_SCALE_FACTOR = 350;

/** None for an edge that the object doesn't have. */
function findEdgeEnds(object: SceneObject, edgeId: number): Vector3[] {
  if (!(edgeId >= 0 && edgeId < object.geometry.getEdgeAmount())) return [];
  return endsInObject(object, edgeId).map((vertex) => placeInScene(object, vertex));
}

function paint({ material }: WideLine, color: ColorRepresentation): void {
  material.color.set(color);
  material.needsUpdate = true;
}

function replaceGeometry(line: WideLine, geometry: ProfileGeometry): void {
  line.geometry.dispose();
  line.geometry = geometry;
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

function layLine(line: WideLine, ends: readonly PlainPoint[], color: ColorRepresentation): void {
  replaceGeometry(line, createWireGeometry(ends, [[0, 1]]));
  paint(line, color);
}

function makeSegments(ends: readonly Vector3[], color: Color): BufferProfileGeometry {
  const geometry = new BufferProfileGeometry();
  geometry.setPositions(ends.flatMap((end) => end.toArray()));
  geometry.setColors(ends.flatMap(() => color.toArray()));
  geometry.setSelection(new Uint8Array(ends.length));
  return geometry;
}

Services.addFactory('tutorialVisualizationHelperService', [
  'mainService',
  (mainService): TutorialVisualizationHelperService => {
    const helper = mainService.getTutorialPreviewHelper();
    const {
      _tutorialPreviewCube: cube,
      _tutorialPreviewLine: way,
      _tutorialPreviewLine2: edge,
      _tutorialPreviewLine3: seams,
    } = helper;
    const updateMaterialResolution = () => {
      const { width, height } = Services.rendererService.canvas;
      helper.updateMaterialResolution(width, height);
    };
    const show = (mark: WideLine | typeof cube) => {
      helper.add(mark);
      helper.visible = true;
      updateMaterialResolution();
    };
    return {
      showPreviewCube(point) {
        show(cube);
        helper.scaleFactor = CUBE_SCALE_FACTOR;
        cube.position.copy(point);
        cube.changeMaterialColors(new Color(PREVIEW_COLOR));
        Services.cameraService.updatePreviewHelperCamera();
        cube.updateMatrixWorld();
      },
      hidePreviewCube: () => void helper.remove(cube),
      highlightCube: () => cube.changeMaterialColors(new Color(POINTED_COLOR)),
      cleanCubeHighlight: () => cube.changeMaterialColors(new Color(PREVIEW_COLOR)),

      setPreviewLine: (start, end) => layLine(way, [start, end], PREVIEW_COLOR),
      showPreviewLine: () => show(way),
      hidePreviewLine: () => void helper.remove(way),
      highlightLine: () => paint(way, POINTED_COLOR),
      clearLineHighlight: () => paint(way, PREVIEW_COLOR),

      setHighlightEdgeLine(object, edgeId) {
        const ends = findEdgeEnds(object, edgeId);
        if (ends.length === 0) return;
        layLine(edge, ends, POINTED_COLOR);
        show(edge);
      },
      highlightEdge: () => paint(edge, mainService.getHighlightColor()),
      clearEdgeHighlight: () => paint(edge, POINTED_COLOR),
      hideEdgeHighlightLine: () => void helper.remove(edge),

      setEdgesLine(uuid, edgeIds, type) {
        const object = Services.threejsService.getObjectByUUID(uuid);
        const ends = object ? edgeIds.flatMap((edgeId) => findEdgeEnds(object, edgeId)) : [];
        replaceGeometry(seams, makeSegments(ends, new Color(type === 'select' ? POINTED_COLOR : REMOVAL_COLOR)));
        seams.material.linewidth = 4;
      },
      showEdgesLine: () => show(seams),
      hideEdgesLine: () => void helper.remove(seams),
      updateMaterialResolution,
    };
  },
]);
