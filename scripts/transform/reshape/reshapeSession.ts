import { Vector3 } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { inTurn } from '../../core/turns';
import { region } from '../../selection/regions/regionRecord';
import { MeasureLabels } from './measureLabels';
import { createTransforms, fitPaths, type Measures, type ShapeMode } from './pathTransforms';
import { ControlPoints, PathLines } from './reshapeHelpers';
import { buildPathsProfile, carryPlane, planPath, type ReshapePath, splitIntoPaths } from './reshapePaths';
import { ReshapeStep } from './reshapeStep';

/** Of a spline, until the user asks for more. */
export const CONTROL_POINTS = 4;
/** A camera whose direction differs less has only moved or zoomed. */
const SAME_DIRECTION = 1e-12;

export const lookDirection = () => Services.cameraService.getCamera().getWorldDirection(new Vector3());

/** The paths of the picked region, which of them are chosen, and the shape that they are held in. */
export class ReshapeSession {
  readonly lines = new PathLines();
  readonly controls = new ControlPoints();
  readonly labels = new MeasureLabels((values) => {
    void inTurn(() => this.#mode && this.#applyTypedMeasures(values));
  });
  /** In the scene, as it was when the paths or their planes were made. */
  readonly view = new Vector3();
  readonly selected: ReshapePath[] = [];
  paths: ReshapePath[] | undefined;
  connectsSimilar = false;
  fitsPlanes = false;
  controlPointAmount = CONTROL_POINTS;
  #mode: ShapeMode | undefined;

  get object(): SceneObject | undefined {
    return region()._mesh;
  }

  buildPaths(): void {
    const { object } = this;
    this.forgetPaths();
    if (!object) return;
    this.view.copy(lookDirection());
    const profile = buildPathsProfile(object.geometry, region(), this.#viewIn(object));
    this.paths = splitIntoPaths(profile);
    this.#planPaths(object);
    this.lines.show(profile, this.paths, object);
  }

  forgetPaths(): void {
    this.paths = undefined;
    this.selected.length = 0;
    this.lines.remove();
    this.resetMeasurements();
  }

  /** Chosen paths stay as they are, wherever the camera goes. */
  followCamera(): void {
    const hasTurned = lookDirection().distanceToSquared(this.view) > SAME_DIRECTION;
    if (hasTurned && this.selected.length === 0) this.buildPaths();
    this.controls.rescaleControlPoints();
  }

  setFitsPlanes(fits: boolean): void {
    this.view.copy(lookDirection());
    this.fitsPlanes = fits;
    const { object } = this;
    if (!object) return;
    this.#planPaths(object);
    // A path may run the other way now, and its ends would take each other's control points.
    if (this.controls.transforms.length > 0) this.#createControlPoints(object);
  }

  select(path: ReshapePath, isHighlighted: boolean): void {
    const place = this.selected.indexOf(path);
    if (path.selection && place < 0) this.selected.push(path);
    if (!path.selection && place >= 0) this.selected.splice(place, 1);
    this.lines.paint(path, isHighlighted);
    this.controls.clearControlPoints();
    if (this.selected.length === 0) Services.eventManagerService.regionSelectionChanged();
  }

  resetMeasurements(): void {
    this.labels.close();
    this.controls.clearControlPoints();
    this.#mode = undefined;
  }

  applyShapeMode(mode: ShapeMode): void {
    if (Services.mainService.isObjectSelectionModeOn()) {
      warn('messages/noRegions');
      return;
    }
    if (this.selected.length === 0) return;
    Services.eventManagerService.reshapeManualSelectionChanged();
    this.#change((object) => {
      this.#mode = mode;
      this.labels.open(mode, fitPaths(mode, object.geometry, this.selected, this.controlPointAmount));
    });
  }

  /** Runs a part of a step. When it throws the object is put back, the shape is given up, and the answer is false. */
  attempt(step: ReshapeStep, work: () => void): boolean {
    const { object } = step;
    try {
      const oldToNew = step.bakeTurnAndScale();
      if (oldToNew) {
        this.controls.carry(oldToNew);
        this.controls.follow(object);
        for (const path of this.paths ?? []) carryPlane(path, oldToNew);
      }
      work();
      return true;
    } catch (error) {
      this.resetMeasurements();
      step.fail(error);
      this.#planPaths(object);
      return false;
    } finally {
      this.controls.follow(object);
      this.lines.syncPathsProfile(object);
    }
  }

  #applyTypedMeasures(values: Measures): void {
    this.#change((object) => {
      if (this.controls.transforms.length === 0) this.#createControlPoints(object);
      for (const transform of this.controls.transforms) this.labels.show(transform.transform(...values));
    });
  }

  #change(move: (object: SceneObject) => void): void {
    const { object } = this;
    if (!object) return;
    const step = new ReshapeStep(object);
    this.attempt(step, () => {
      move(object);
      this.#createControlPoints(object);
      step.complete();
    });
  }

  #createControlPoints(object: SceneObject): void {
    if (!this.#mode) return;
    this.controls.show(createTransforms(this.#mode, object.geometry, this.selected, this.controlPointAmount), object);
  }

  #planPaths(object: SceneObject): void {
    const view = this.fitsPlanes ? undefined : this.#viewIn(object);
    for (const path of this.paths ?? []) planPath(path, object.geometry, view);
  }

  #viewIn(object: SceneObject): Vector3 {
    return this.view.clone().transformDirection(object.matrix.clone().invert());
  }
}
