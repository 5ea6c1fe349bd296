/*
 * Makes workspace and objects fit each other. enlargeFor and growTo only ask the main service for
 * more room, fitCopies moves objects off the low sides and then asks for room, and moveInto leaves
 * the size alone and moves objects only. References are first resolved to scene objects where a
 * method accepts them.
 */
import { Box3, Vector3 } from 'three';
import type { PlainPoint, SceneObject } from '../../../kernel/geometry/contracts';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import type { MainService } from '../mainService';
import { requestBaking } from '../objects/objectAdding';
import type { ObjectReference, ObjectStates } from '../objects/objectStates';
import { LARGEST_WORKSPACE } from './gridSettings';

type Reference = ObjectReference | { uuid: string };

const AXES = ['x', 'y', 'z'] as const;
/** An object that was scaled to the workspace's size misses it by the last digits. */
const TOLERANCE = 0.001;
/**
 * Scratch box, overwritten for each object, so that transforming it leaves the geometry's own
 * bounding box untouched.
 */
const objectBox = new Box3();

/** The box around all of them, in the scene. */
export function boxAround(objects: readonly SceneObject[]): Box3 {
  const box = new Box3();
  for (const { geometry, matrixWorld } of objects) {
    geometry.computeBoundingBox();
    if (geometry.boundingBox) box.union(objectBox.copy(geometry.boundingBox).applyMatrix4(matrixWorld));
  }
  return box;
}

/** Grows the workspace around objects, or moves objects into it. */
export class WorkspaceFitting {
  readonly #states: ObjectStates;
  readonly #main: MainService;

  constructor(states: ObjectStates, main: MainService) {
    this.#states = states;
    this.#main = main;
  }

  /**
   * Compares the longest edge of the common box with the workspace's own size, without lent room;
   * where the objects stand does not matter. Returns false if nothing was found or the size
   * suffices.
   */
  enlargeFor(objects: readonly Reference[], undoAction?: UndoRedoOperation): boolean {
    const found = this.#resolve(objects);
    if (found.length === 0) return false;
    const extent = Math.max(...boxAround(found).getSize(new Vector3()).toArray()) - TOLERANCE;
    const size = this.#main.withoutLentRoom(this.#main.getGridSize());
    if (size >= Math.min(LARGEST_WORKSPACE, extent)) return false;
    return this.#main.enlargeGrid(Math.min(LARGEST_WORKSPACE, Math.ceil(extent)), undoAction);
  }

  growTo({ x, y, z }: PlainPoint, undoAction?: UndoRedoOperation): boolean {
    // The walls stand half the size from the middle, hence the doubling: the point 60, 20, 10 asks
    // for 120.
    return this.#main.enlargeGrid(2 * Math.max(x, y, z), undoAction);
  }

  /** Copies may reach beyond the floor and the walls: they and their originals move in, and the workspace grows. */
  fitCopies(copies: readonly Reference[], undoAction?: UndoRedoOperation): boolean {
    // The set keeps an object that is both selected and among the copies from being shifted twice.
    const objects = [...new Set([...this.#main.selectedObject.getObjects(), ...this.#resolve(copies)])];
    const { min, max } = objects.reduce((box, object) => box.expandByObject(object), new Box3());
    const extent = new Vector3(
      Math.abs(min.x) + Math.abs(max.x),
      Math.abs(min.y) + Math.abs(max.y),
      Math.abs(min.z) + Math.abs(max.z),
    );
    const size = this.#main.getGridSize();
    // An object from -120 to 50 in a workspace of 200 moves by 120 to 0 to 170. Its extent of 170,
    // doubled by growTo, gives 340, whose wall is at 170.
    const shift = new Vector3(min.x < -size / 2 ? -min.x : 0, min.y < 0 ? -min.y : 0, min.z < -size / 2 ? -min.z : 0);
    for (const object of objects) {
      object.position.add(shift);
      object.updateMatrixWorld();
    }
    this.#main.updateHolder();
    return this.growTo(extent, undoAction);
  }

  /** Moves objects that are not in the scene yet, by the boxes of their geometries; never scales them. */
  moveInto(objects: readonly SceneObject[]): void {
    const size = this.#main.getGridSize();
    const low = new Vector3(-size / 2, 0, -size / 2);
    const high = new Vector3(size / 2, size, size / 2);
    const boxes = objects.map(({ geometry }) => {
      geometry.computeBoundingBox();
      return geometry.boundingBox ?? new Box3();
    });
    const all = boxes.reduce((box, other) => box.union(other), new Box3());
    const shift = new Vector3();
    const push = new Vector3();
    const pull = new Vector3();
    for (const axis of AXES) {
      // A group wider than the room starts at the low side; push and pull then work from there.
      if (all.max[axis] - all.min[axis] > size) shift[axis] = low[axis] - all.min[axis];
      push[axis] = Math.max(0, ...boxes.map(({ min }) => low[axis] - (min[axis] + shift[axis])));
      pull[axis] = Math.max(0, ...boxes.map(({ max }) => max[axis] + shift[axis] + push[axis] - high[axis]));
    }
    for (const [index, object] of objects.entries()) {
      const { min } = boxes[index];
      for (const axis of AXES) {
        object.position[axis] += shift[axis] + push[axis];
        // The pull is withheld from objects it would carry past the low side. With size 100, boxes
        // from -100 to -60 and 30 to 50 shift by 50 and have a pull of 50: the first stays at -50
        // to -10, the second ends at 30 to 50.
        if (min[axis] + shift[axis] - pull[axis] >= low[axis]) object.position[axis] -= pull[axis];
      }
      object.updateMatrixWorld();
      requestBaking(object);
    }
  }

  #resolve(references: readonly Reference[]): SceneObject[] {
    // The text check comes first because `in` throws on a string. References that are not found
    // drop out.
    return references.flatMap((reference) =>
      typeof reference !== 'string' && 'geometry' in reference ? reference : (this.#states.find(reference) ?? []),
    );
  }
}
