/*
 * Builds what the moved object becomes along the paths, in one of three ways chosen by the mode.
 * Copying and bending start from standUpright, which turns the object's leading axis to z, and
 * then place it through a PathWalk; sweeping reads the sketch in its own frame and leaves the rest
 * to ExtrudeGeometry. Each way gathers its objects in a list and gives undefined when that stays
 * empty. Separate geometry for copies and the merging of swept parts wait in the result's finish
 * function.
 */
import { Vector3 } from 'three';
import { ExtrudeGeometry } from '../../../kernel/algorithms/extrudeGeometry';
import { PathWalk } from '../../../kernel/algorithms/followPath/pathWalk';
import { layDistances, listLayers, type WrapSpan, wrapAlong } from '../../../kernel/algorithms/followPath/wrapping';
import type { PathObject } from '../../../kernel/algorithms/pathObject';
import { scaleAt } from '../../../kernel/algorithms/pathSweep';
import type { Mesh as SceneMesh, SceneObject } from '../../../kernel/geometry/contracts';
import { rebuildFromTopology } from '../../../kernel/geometry/drawn/completion';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Mesh } from '../../../kernel/geometry/mesh';
import { Profile } from '../../../kernel/geometry/profile';
import { findUp } from '../../../kernel/mesh/paths/pathFrames';
import { bakeObject, centerObject } from '../../../kernel/mesh/placement/baking';
import { cloneMeshInSlices } from '../../../kernel/mesh/placement/placement';
import { takeSlotArrays } from '../../../kernel/region/subsets';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { cutSolid } from '../../selection/cutting/solidCuts';
import type { ToolResult } from '../../tools/explicitSaveTool';
import type { WorkProgress } from '../../tools/longWork';
import { regroup } from '../csg/groupParts';
import { type PickedPlaces, readSection, standUpright } from './movedObject';
import type { FollowPathSettings } from './settings';

export interface Placement {
  moved: SceneObject;
  /** In the scene. */
  paths: readonly PathObject[];
  settings: FollowPathSettings;
  picked: PickedPlaces;
  /** The plane through the moved object that is led along the paths. */
  plane: IntersectionPlane;
  progress: WorkProgress;
}

/**
 * Counted over all paths together.
 */
const MOST_COPIES = 500;
/** Of a copy's length: less is left out. */
const LEAST_REST = 1e-4;
/** Of its way along the path: a solid that comes shorter cuts the bends. */
const LEAST_FOLLOWED = 0.9;
const SCENE_ORIGIN = new Vector3();

/**
 * Scratch vector for turnAway, overwritten by each call.
 */
const target = new Vector3();

/** The used part of a path. */
function rangeOf({ rangeStart, rangeEnd }: FollowPathSettings, length: number): WrapSpan {
  // The two ends may come in either order: 75 and 25 on a path of length 200 give 50 to 150.
  const [low, high] = [Math.min(rangeStart, rangeEnd), Math.max(rangeStart, rangeEnd)];
  return { start: (length * low) / 100, end: (length * high) / 100 };
}

const sizeAt = ({ taper, weight }: FollowPathSettings, { start, end }: WrapSpan, distance: number): number =>
  scaleAt(distance - start, end - start, taper, weight);

/** The same object once more, drawn from the same geometry. */
function shareObject(object: SceneObject): SceneObject {
  if (isMesh(object)) return object.clone(object.geometry, object.material);
  return new Profile(object.geometry, object.material);
}

function listDistances(
  { start, end }: WrapSpan,
  settings: FollowPathSettings,
  path: PathObject,
  longest: number,
): number[] {
  const used = end - start;
  const { spacingEnabled, spacing, numberOfCopies } = settings;
  // The 1e-9 keeps rounding from adding a copy when the division comes out even. A length of 100
  // with spacing 30 gives 4 copies, at 0, 30, 60 and 90. By number, a path half as long as the
  // longest gets half the copies, rounded up: 3 of 5.
  const count = spacingEnabled
    ? Math.max(1, Math.ceil(used / spacing - 1e-9))
    : Math.ceil((numberOfCopies * path.totalDistance) / longest - 1e-9);
  // On a closed path the end meets the start, so 5 copies on a length of 100 stand 20 apart and
  // leave the end free. On an open one they stand 25 apart and fill both ends; the minimum of 1
  // avoids dividing by zero for a single copy.
  const gaps = path.closedPath ? count : Math.max(1, count - 1);
  const step = spacingEnabled ? spacing : used / gaps;
  return Array.from({ length: count }, (_, copy) => start + step * copy);
}

/** Turns the back of an object along a way. */
function turnAway(object: SceneObject, way: Vector3): void {
  object.up.copy(findUp(way));
  // lookAt turns an object's +z to the target, so a target behind it sends -z along the way. It
  // reads `up`, which must therefore be set first.
  object.lookAt(target.copy(object.position).sub(way));
}

async function duplicate(placement: Placement): Promise<ToolResult | undefined> {
  const { moved, paths, settings, picked, plane } = placement;
  const upright = await standUpright(moved, settings.direction, plane, picked);
  const longest = Math.max(...paths.map(({ totalDistance }) => totalDistance));
  const added: SceneObject[] = [];
  for (const path of paths) {
    const walk = new PathWalk(path, SCENE_ORIGIN);
    const range = rangeOf(settings, walk.length);
    const distances = listDistances(range, settings, path, longest);
    // A path is taken whole or not at all: with 300 copies standing, one that needs 250 more is
    // left out, and so are the paths after it.
    if (added.length + distances.length > MOST_COPIES) {
      warn('tools/toolkit/followPath/tooManyObjectsMayBeProduced');
      break;
    }
    for (const distance of distances) {
      const { point, direction } = walk.at(distance);
      const copy = shareObject(upright);
      copy.position.copy(point);
      // With pivot the copies turn away from the path's centroid instead of following its
      // direction.
      if (settings.tangent) turnAway(copy, settings.pivot ? point.clone().sub(path.centroid ?? point) : direction);
      copy.scale.setScalar(sizeAt(settings, range, distance));
      copy.updateMatrix();
      copy.updateMatrixWorld(true);
      added.push(copy);
    }
  }
  if (added.length === 0) return undefined;
  return {
    added,
    async finish() {
      const own: SceneObject[] = [];
      for (const shared of added) {
        // The preview copies share one geometry; baking a placement into it would move all of
        // them, so each gets its own first.
        const copy = await cloneMeshInSlices(shared);
        copy.name = '';
        bakeObject(copy);
        own.push(copy);
      }
      // Only after the loop, as every clone is drawn from this geometry.
      upright.geometry.dispose();
      return own;
    },
  };
}

/** What is left of a solid below a height, closed there. */
async function cutAbove(solid: SceneMesh, height: number): Promise<SceneMesh> {
  const plane = new IntersectionPlane(false).setFromPointAndNormal(new Vector3(0, 0, height), new Vector3(0, 0, 1));
  const [{ content }] = await cutSolid(solid, [plane], true, true);
  const rest = new Mesh(content.geometry, []);
  takeSlotArrays(rest, content);
  Services.materialService.populateMaterialsFromMaterialData(rest);
  return rest;
}

/** Where each copy comes to lie; one that runs past the end is cut off there. */
function listSpans(settings: FollowPathSettings, length: number, depth: number): (WrapSpan & { share: number })[] {
  if (settings.keepOriginalSize) {
    // Position slides the solid within the room it leaves: depth 20 on length 100 at 50 percent
    // lies from 40 to 60. A solid longer than the path starts within the whole length and is cut,
    // so depth 150 at 0 percent keeps a share of 2/3.
    const room = depth < length ? length - depth : length;
    const start = (room * settings.position) / 100;
    const end = Math.min(length, start + depth);
    return [{ start, end, share: (end - start) / depth }];
  }
  const range = rangeOf(settings, length);
  // Without repeat, one whole solid is stretched or squeezed to fill the range.
  if (!settings.repeat) return [{ ...range, share: 1 }];
  // A range of 100 with depth 30 gives 4 copies, the last from 90 to 100 with a share of 1/3. A
  // remainder below LEAST_REST of a depth adds none.
  const count = Math.ceil((range.end - range.start) / depth - LEAST_REST);
  return Array.from({ length: count }, (_, copy) => {
    const start = range.start + copy * depth;
    const end = Math.min(range.end, start + depth);
    return { start, end, share: (end - start) / depth };
  });
}

/** A solid bends only at its points: one with few of them runs straight across the path. */
function cutsBends(walk: PathWalk, layers: readonly number[], span: WrapSpan): boolean {
  const places = layDistances(layers, span).map((distance) => walk.at(distance).point);
  // Because of the slice, `at` is the index of the preceding place. A solid with points only at
  // its two ends spans a half circle by its diameter, about 0.64 of the arc, and so counts as
  // cutting the bend.
  const way = places.slice(1).reduce((sum, place, at) => sum + place.distanceTo(places[at]), 0);
  return way < LEAST_FOLLOWED * (span.end - span.start);
}

async function wrap(placement: Placement): Promise<ToolResult | undefined> {
  const { moved, paths, settings, picked, plane, progress } = placement;
  const upright = await standUpright(moved, settings.direction, plane, picked);
  if (!isMesh(upright)) return undefined;
  const layers = listLayers(upright.geometry);
  const [low, high] = [layers[0], layers[layers.length - 1]];
  // A solid without depth along z cannot be laid out, and the shares divide by that depth.
  if (high - low < LEAST_REST) return undefined;
  const added: SceneMesh[] = [];
  for (const path of paths) {
    const walk = new PathWalk(path, SCENE_ORIGIN);
    const spans = listSpans(settings, walk.length, high - low).filter(({ start, end }) => end - start > LEAST_REST);
    const solids = await Promise.all(
      spans.map(async (span) => ({
        span,
        solid: span.share < 1 - LEAST_REST ? await cutAbove(upright, low + span.share * (high - low)) : upright,
      })),
    );
    if (solids.length === 0) continue;
    if (cutsBends(walk, layers, spans[0])) warn('tools/toolkit/followPath/tooFewPoints');
    // Runs from the first copy to the last, so taper passes over the whole row instead of starting
    // anew in each copy.
    const range = { start: spans[0].start, end: spans[spans.length - 1].end };
    const options = { follow: settings.tangent, scaleAt: (distance: number) => sizeAt(settings, range, distance) };
    const bent = wrapAlong(
      solids.map(({ solid, span }) => ({ geometry: solid.geometry, span })),
      walk,
      options,
    );
    for (const [at, { solid }] of solids.entries()) {
      progress.signal.throwIfAborted();
      // `upright` may stand behind several copies, so the bent points go into a clone.
      const geometry = solid.geometry.topologyClone();
      geometry.setVertices(bent[at]);
      await rebuildFromTopology(geometry, solid.getMaterialParameters());
      const copy = solid.clone(
        geometry,
        solid.material.map((material) => material.clone()),
      );
      copy.name = '';
      // The bent points already lie along the path in the scene; a position left on the copy would
      // shift them again.
      copy.position.set(0, 0, 0);
      centerObject(copy);
      added.push(copy);
    }
  }
  return added.length > 0 ? { added } : undefined;
}

/** The point of the section that runs along the path, in the section's own frame. */
function findSectionOrigin({ moved, paths, settings, picked, plane }: Placement): Vector3 | undefined {
  const isOriginBased = settings.direction === 'Origin Based';
  // Cloned, because projecting and subtracting change the vector in place and would otherwise bend
  // the path or move the picked point.
  const origin = isOriginBased ? paths[0].points[0].clone() : picked.origin?.clone();
  if (isOriginBased && origin) plane.projectPoint(origin);
  return origin?.sub(moved.position);
}

async function extrude(placement: Placement): Promise<ToolResult | undefined> {
  const { moved, paths, settings, plane } = placement;
  const section = readSection(moved);
  const origin = findSectionOrigin(placement);
  const [low, high] = [settings.rangeStart, settings.rangeEnd].sort((one, other) => one - other);
  const { taper, weight, tangent, fillStart, fillEnd } = settings;
  const added: Mesh[] = [];
  // A range without length gives no paths to sweep, and hence no result.
  for (const path of high > low ? paths : []) {
    const geometry = new ExtrudeGeometry(
      section,
      path,
      low,
      high,
      taper,
      weight,
      tangent,
      fillStart,
      fillEnd,
      false,
      plane._normal,
      origin,
    );
    // A sweep without faces is left out, and the other paths still count.
    if (geometry.getFaceAmount() === 0) continue;
    const mesh = new Mesh(geometry, []);
    Services.materialService.populateMaterialsFromMaterialData(mesh);
    mesh.renderOrder = 0.7;
    centerObject(mesh);
    added.push(mesh);
  }
  if (added.length === 0) return undefined;
  const isMerged = settings.mergeAllObjects && added.length > 1;
  // Merging waits for finish, so the preview shows the separate parts; a single part needs none.
  return { added, ...(isMerged && { finish: () => mergeParts(added) }) };
}

/** One solid that keeps the others as its parts. */
async function mergeParts(parts: readonly Mesh[]): Promise<SceneObject[]> {
  // The parts get their names before regroup, since they live on inside the whole.
  for (const part of parts) part.name = Services.objectInitializationService.generateObjectNameByType('mesh');
  const whole = await regroup(parts);
  centerObject(whole);
  return [whole];
}

/** What the moved object becomes along the paths; nothing when there is no room for it. */
export const buildFollowPathPreview = (placement: Placement): Promise<ToolResult | undefined> =>
  ({ duplicate, wrap, extrude })[placement.settings.mode](placement);
