import { BufferAttribute, BufferGeometry, LineBasicMaterial, LineSegments, MathUtils, Vector3 } from 'three';
import type { FreehandDrawing } from '../../../kernel/drawing/freehand/freehandDrawing';
import { findSilhouette, flattenSketch } from '../../../kernel/drawing/freehand/silhouette';
import type { DrawingSnapshot } from '../../../kernel/drawing/freehand/snapshot';
import type { ProfileGeometry, SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { PATH_SCALE, type PathSet } from '../../../kernel/profile/outlines/paths';
import { projectClippedPaths } from '../../../kernel/profile/planes/planeUtils';
import { Services } from '../../core/services';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { FLAT_SHAPE, type FlatShapeAnswer } from './flatShapeAnswers';

const MOST_POSITION_VALUES = 900_000;
const MOST_EDGES = 10_000;
const COLORS = { growing: 0x3333ff, draws: 0x33ff00, erases: 0xff3300 };

interface Conversion {
  aborting: boolean;
  drawing: FreehandDrawing;
  /** The plane that was dropped on; the outline lies on one through the shape's own place. */
  plane: IntersectionPlane;
  own: IntersectionPlane;
  isErasing: boolean;
  preview: LineSegments<BufferGeometry, LineBasicMaterial>;
  outline?: PathSet;
  sketch?: ProfileGeometry;
  done: Promise<void>;
}

const isTooComplex = (shape: SceneObject) =>
  shape.geometry.isMesh()
    ? shape.geometry.getPositions().length > MOST_POSITION_VALUES
    : shape.geometry.getEdgeAmount() > MOST_EDGES;

function makePreview(): Conversion['preview'] {
  const material = new LineBasicMaterial({ color: COLORS.growing, transparent: true, depthTest: false });
  const preview = new LineSegments(new BufferGeometry(), material);
  preview.renderOrder = 0.8;
  preview.frustumCulled = false;
  return preview;
}

function showLines({ preview }: Conversion, positions: Float32Array): void {
  preview.geometry.dispose();
  preview.geometry.setAttribute('position', new BufferAttribute(positions, 3));
}

function showOutlines(conversion: Conversion, paths: PathSet): void {
  const positions = new Float32Array(paths.reduce((sum, { length }) => sum + (length > 1 ? length : 0), 0) * 6);
  projectClippedPaths(positions, paths, conversion.own);
  showLines(conversion, positions);
}

function showSketch(conversion: Conversion, sketch: ProfileGeometry): void {
  const vertices = sketch.getVertices();
  const ends = sketch.getEdges().flatMap(({ a, b }) => [...vertices[a].toArray(), ...vertices[b].toArray()]);
  showLines(conversion, Float32Array.from(ends));
}

/** Turns a shape that is dragged over the drawing into its flat outline, which drops into it. */
export class FlatShapeDrop {
  #conversion: Conversion | undefined;
  #shape: SceneObject | undefined;
  #isReleased = false;
  #before: DrawingSnapshot | undefined;

  constructor(private readonly findDrawing: () => FreehandDrawing | undefined) {}

  /** While an earlier shape is still landing, that drop is the one to remember. */
  newDNDStarted(): void {
    if (this.#isReleased) return;
    this.#before = this.findDrawing()?.collectUndoRedoSnapshot();
  }

  canceledDND(): void {
    if (this.#isReleased) return;
    this.#before = undefined;
    this.#end();
  }

  dndCompleted(): void {
    const drawing = this.findDrawing();
    if (drawing && this.#before) {
      const after = drawing.collectUndoRedoSnapshot();
      Services.freehandEngine.remember(this.#before, after, 'drag-and-drop', 'objectDropped');
    }
    this.#before = undefined;
  }

  convertToFlatShape(shape: SceneObject, plane?: IntersectionPlane, onDone?: () => void): FlatShapeAnswer {
    const drawing = this.findDrawing();
    const refuse = (answer: FlatShapeAnswer) => {
      onDone?.();
      return answer;
    };
    if (this.#isReleased) return refuse(FLAT_SHAPE.earlierDropRuns);
    if (!drawing) return refuse(FLAT_SHAPE.wrongPlane);
    if (isTooComplex(shape)) return refuse(FLAT_SHAPE.tooComplex);
    this.#end();
    const target = new IntersectionPlane(false).copy(plane ?? drawing._planesArray[0] ?? drawing._intersectionPlane);
    const own = new IntersectionPlane(false).copy(target);
    shape.updateMatrixWorld();
    own.updateCenter(shape.position);
    const conversion: Conversion = {
      aborting: false,
      drawing,
      plane: target,
      own,
      isErasing: drawing.parameters.erase === true,
      preview: makePreview(),
      done: Promise.resolve(),
    };
    drawing.block();
    drawing.add(conversion.preview);
    shape.geometry.computeBoundingBox();
    this.#shape = shape;
    this.#conversion = conversion;
    conversion.done = this.#convert(shape, conversion).then(() => onDone?.());
    return FLAT_SHAPE.started;
  }

  /** Keeps the shape's box within the workspace. */
  updateShapePosition(position: Vector3, skipSnap?: boolean): void {
    const [drawing, box] = [this.findDrawing(), this.#shape?.geometry.boundingBox];
    if (!drawing || !box || this.#isReleased) return;
    const step = drawing.snapSettings.decimalPrecision;
    if (!skipSnap && step > 0) position.divideScalar(step).round().multiplyScalar(step);
    const half = drawing._gridSize / 2;
    for (const axis of ['x', 'z'] as const)
      position[axis] = MathUtils.clamp(position[axis], -half - box.min[axis], half - box.max[axis]);
    this.#conversion?.preview.position.copy(position);
  }

  /** Settles when the outline has landed, which may be long after the release. */
  async mouseReleased(): Promise<void> {
    const conversion = this.#conversion;
    if (!conversion || this.#isReleased) return;
    this.#isReleased = true;
    const landing = this.#landWhenWhole(conversion);
    Services.freehandEngine.landing = landing;
    await landing;
  }

  async #landWhenWhole(conversion: Conversion): Promise<void> {
    const { drawing } = conversion;
    let isRefused = false;
    try {
      await conversion.done;
      // The drawing may have been closed meanwhile, and another one opened.
      if (this.findDrawing() !== drawing) {
        this.#before = undefined;
        return;
      }
      isRefused = !this.#isWanted(conversion);
      // Strokes may have been undone meanwhile; a recording knows of the drop since the release.
      if (this.#before)
        this.#before = { ...drawing.collectUndoRedoSnapshot(), tutorialData: this.#before.tutorialData };
      if (!conversion.aborting && !isRefused) this.#land(drawing, conversion);
    } finally {
      this.#isReleased = false;
      this.#end(isRefused);
    }
  }

  async #convert(shape: SceneObject, conversion: Conversion): Promise<void> {
    if (isMesh(shape)) {
      conversion.outline = await findSilhouette(
        shape.geometry.getPositions(),
        shape.matrixWorld,
        conversion.own,
        conversion,
        (parts) => showOutlines(conversion, parts),
      );
      if (conversion.outline) showOutlines(conversion, conversion.outline);
    } else {
      conversion.sketch = flattenSketch(shape.geometry as ProfileGeometry, shape.matrixWorld, conversion.own);
      showSketch(conversion, conversion.sketch);
    }
    conversion.preview.material.color.setHex(conversion.isErasing ? COLORS.erases : COLORS.draws);
  }

  /** A double click in the list of objects asks for no place. */
  #isWanted({ preview }: Conversion): boolean {
    const { tutorialModeService: player } = Services;
    const isPlaceFree = !isTutorialPlaying() || player.getActiveStepData('doubleClickOnObject') !== undefined;
    return isPlaceFree || player.isDragToPositionAvailable(preview.position);
  }

  #land(drawing: FreehandDrawing, { outline, sketch, plane, isErasing, preview }: Conversion): void {
    const to = { plane, isErasing };
    const { x, y } = plane.projectPoint(preview.position.clone());
    const [moveX, moveY] = [x, y].map((value) => Math.round(value * PATH_SCALE));
    if (outline && outline.length > 0) {
      const moved = outline.map((path) => path.map(({ X, Y }) => ({ X: X + moveX, Y: Y + moveY })));
      drawing.target.addShapes(drawing.clipOutlines(moved, plane), to);
    }
    if (sketch) {
      const points = sketch.getVertices().map((vertex) => {
        const point = new Vector3().copy(vertex).add(preview.position);
        plane.projectPoint(point);
        return point;
      });
      const pairs = sketch.getEdges().map(({ a, b }): [number, number] => [a, b]);
      drawing.target.addDnDVerticesAndEdges(points, pairs, to);
    }
  }

  /** After a drop that a tutorial refuses, only another drop is awaited. */
  #end(staysBlocked = false): void {
    const conversion = this.#conversion;
    this.#conversion = this.#shape = undefined;
    if (!conversion) return;
    conversion.aborting = true;
    conversion.preview.removeFromParent();
    conversion.preview.geometry.dispose();
    conversion.preview.material.dispose();
    if (!staysBlocked) this.findDrawing()?.unblock();
  }
}
