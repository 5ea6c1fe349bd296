/*
 * Joins a second geometry to a first, either with its topology or only as drawn buffers. The full
 * merge maps material slots, fills in missing UVs, maps vertices and then renumbers faces,
 * polygons and groups, working in slices so that it can be cancelled in between. The joined arrays
 * are built apart and handed to the target in one uninterrupted run after the last check for
 * cancelling. A depth counter on the target refuses a further merge meanwhile.
 */
import { extendArray } from '../base/arrays';
import { THREEkv } from '../base/namespace';
import { cancelOnly, type LongOperation, nextTurn, runInSlices, runOverIds, yieldWhenDue } from '../base/slices';
import { publish } from '../base/utilities';
import { PointTable } from '../base/weld';
import type { Geometry, Mesh } from '../geometry/contracts';
import { RenderAttribute } from '../geometry/renderAttribute';
import { copySlots, type SlotArrays } from './faceSubsets';

const SLICE = 2500;
const UV_SLICE = 20_000;
/** Faces name their slot in a byte. */
const MOST_SLOTS = 256;

/**
 * The highest polygon number plus one, not the number of different ones: 0, 0, 3 gives 4. Numbers
 * from there on are free, which is what a merge needs. Without faces it is 0. The array holds
 * pairs of polygon and group, hence the step of two.
 */
export function countPolygons(geometry: Geometry): number {
  const polygonsAndGroups = geometry._faceData.polygonsAndGroups();
  let count = 0;
  for (let at = 0; at < polygonsAndGroups.length; at += 2) count = Math.max(count, polygonsAndGroups[at] + 1);
  return count;
}

/** The slots of both meshes, equal ones once, and which slot each of the source becomes. */
interface MergedSlots extends SlotArrays {
  amount: number;
  slotOfSource: number[];
}

/**
 * Slots of the target keep their numbers, so its faces need no change. A target with materials A,
 * B and a source with B, C give `slotOfSource` [1, 2] and three slots in all.
 */
function mergeSlots(target: Mesh, source: Mesh): MergedSlots {
  const amount = target.getMaterialCount();
  const slotOfKey = new Map<string, number>();
  // Runs downwards so that of equal slots in the target the lowest one stays in the map.
  for (let slot = amount - 1; slot >= 0; slot--) slotOfKey.set(target.generateMaterialKey(slot), slot);
  const added: number[] = [];
  const slotOfSource = Array.from({ length: source.getMaterialCount() }, (_, slot) => {
    const key = source.generateMaterialKey(slot);
    const known = slotOfKey.get(key);
    if (known !== undefined) return known;
    // Entered at once, so that a later equal slot of the source finds this one instead of being
    // added again.
    slotOfKey.set(key, amount + added.length);
    return amount + added.push(slot) - 1;
  });
  // Slot 256 would wrap to 0 in the `Uint8Array` of face slots, so the merge is refused instead.
  if (amount + added.length > MOST_SLOTS) {
    throw new Error(
      `"${target.name}" and "${source.name}" have ${amount + added.length} materials together; an object has room for ${MOST_SLOTS}.`,
    );
  }
  const own = copySlots(
    target,
    Array.from({ length: amount }, (_, slot) => slot),
  );
  // Copied in the order of `added` and placed behind the target's own, which is the order that
  // `slotOfSource` counts on.
  const taken = copySlots(source, added);
  return {
    amount: amount + added.length,
    slotOfSource,
    materialMaps: Uint8Array.from([...own.materialMaps, ...taken.materialMaps]),
    materialColors: Float32Array.from([...own.materialColors, ...taken.materialColors]),
    materialParameters: Float32Array.from([...own.materialParameters, ...taken.materialParameters]),
  };
}

/**
 * Eight numbers per face: two for each of four corners. UVs of the right length are kept;
 * otherwise box UVs are computed and stored in the geometry itself, so they remain there whatever
 * becomes of the merge. No operation is passed on, so cancelling is not looked at here.
 */
async function ensureFaceUVs(geometry: Geometry): Promise<Float32Array> {
  const length = geometry.getFaceAmount() * 8;
  const uvs = geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null;
  if (uvs?.length === length) return uvs;
  geometry.setFaceUVsUsed(true);
  geometry.setFaceUVs(new Float32Array(length));
  geometry.computeBoundingBox();
  await runOverIds(geometry.getFaceAmount(), UV_SLICE, (faceIds) => geometry.computeUVs(faceIds, 'Box UV'));
  return geometry.getFaceUVs() ?? new Float32Array(length);
}

interface MergedVertices {
  vertices: Float64Array;
  colors: Float32Array | null;
  /** The vertex of the merge that each of the source becomes. */
  vertexOfSource: Uint32Array;
}

/**
 * Appends the vertices of the source; with `weld` those that lie on a known one become that one. Nothing when it was
 * cancelled.
 */
async function mergeVertices(
  target: Geometry,
  source: Geometry,
  weld: boolean,
  operation: LongOperation,
): Promise<MergedVertices | null> {
  const [own, added] = [target.getVertices(), source.getVertices()];
  const [ownColors, addedColors] = [target.getVertexColors(), source.getVertexColors()];
  const useColors = target.areVertexColorsUsed() && source.areVertexColorsUsed();
  // Room for the case that nothing welds; the end is cut off once `amount` is known.
  const vertices = extendArray(own, added.length);
  // Colours survive only if both geometries use and have them, as half a colour array would be of
  // no use.
  const colors = useColors && ownColors && addedColors ? extendArray(ownColors, added.length) : null;
  const vertexOfSource = new Uint32Array(added.length / 3);
  const known = new PointTable(weld ? (own.length + added.length) / 3 : 0);
  const vertexOfPoint = new Int32Array(weld ? (own.length + added.length) / 3 : 0);
  const { upscale } = target;
  // Points are compared after rounding, with the target's scale for both geometries. If `upscale`
  // were 1000, 1.0001 and 1.0004 would both become 1000 and weld, while 1.0006 would become 1001
  // and stay apart although it is just as near.
  const keyOf = (list: Float64Array, at: number) =>
    known.add(Math.round(list[at] * upscale), Math.round(list[at + 1] * upscale), Math.round(list[at + 2] * upscale));
  let amount = own.length / 3;
  // The target's own vertices are never welded to each other, so its faces stay valid. Where
  // several share a point, the last one is entered and receives the vertices of the source.
  const enterOwn = (from: number, to: number) => {
    for (let vertex = from; vertex < to; vertex++) vertexOfPoint[keyOf(own, vertex * 3)] = vertex;
  };
  // All of the target's vertices must be in the table before the first of the source is looked up.
  if (weld && !(await runInSlices(amount, SLICE, enterOwn, operation))) return null;
  const append = (from: number, to: number) => {
    for (let vertex = from; vertex < to; vertex++) {
      const points = known.size;
      // A new point gets the former size of the table as its number, so a smaller number means a
      // known point. Without welding the number equals the size, and each vertex is appended.
      const point = weld ? keyOf(added, vertex * 3) : points;
      if (point < points) {
        vertexOfSource[vertex] = vertexOfPoint[point];
        continue;
      }
      // Entered too, so that vertices of the source at the same point also become one. With three
      // own vertices and a source whose second vertex lies on vertex 0, `vertexOfSource` is [3, 0,
      // 4] and `amount` ends at 5.
      if (weld) vertexOfPoint[point] = amount;
      vertexOfSource[vertex] = amount;
      for (let axis = 0; axis < 3; axis++) {
        vertices[amount * 3 + axis] = added[vertex * 3 + axis];
        if (colors && addedColors) colors[amount * 3 + axis] = addedColors[vertex * 3 + axis];
      }
      amount++;
    }
  };
  if (!(await runInSlices(vertexOfSource.length, SLICE, append, operation))) return null;
  return { vertices: vertices.slice(0, amount * 3), colors: colors?.slice(0, amount * 3) ?? null, vertexOfSource };
}

async function mergeInto(
  target: Geometry,
  source: Geometry,
  weld: boolean,
  targetObject: Mesh,
  sourceObject: Mesh,
  operation: LongOperation,
): Promise<void> {
  // Comes first because it may throw, and nothing has been changed by then.
  const slots = mergeSlots(targetObject, sourceObject);
  const faceUVs = extendArray(await ensureFaceUVs(target), await ensureFaceUVs(source));
  await yieldWhenDue();
  const merged = await mergeVertices(target, source, weld, operation);
  if (!merged) return;
  const { vertices, colors, vertexOfSource } = merged;
  await yieldWhenDue();

  const [ownCount, addedCount] = [target.getFaceAmount(), source.getFaceAmount()];
  const [addedFaces, addedPolygons] = [source.getFaces(), source._faceData.polygonsAndGroups()];
  const faces = extendArray(target.getFaces(), addedCount * 4);
  const polygonsAndGroups = extendArray(target._faceData.polygonsAndGroups(), addedCount * 2);
  // Stays empty with a single slot, as no face has to name it. If the target had no face slots in
  // use, its faces keep the 0 of the new array.
  const faceSlots = new Uint8Array(slots.amount > 1 ? ownCount + addedCount : 0);
  if (slots.amount > 1 && target.areFaceTexturesUsed()) faceSlots.set(target.getFaceTextures() ?? []);
  const sourceSlots = source.areFaceTexturesUsed() ? source.getFaceTextures() : null;
  // Read before the target changes. With 12 polygons in the target, polygon 3 of the source
  // becomes 15.
  const firstPolygon = target._temporaryPolygonCount ?? countPolygons(target);
  const firstGroup = weld ? 0 : target._groupIndex + 1;
  const appendFaces = (from: number, to: number) => {
    for (let face = from; face < to; face++) {
      const at = ownCount + face;
      for (let corner = 0; corner < 4; corner++) {
        const vertex = addedFaces[face * 4 + corner];
        // A negative corner marks an unused one and must stay so; as an index into
        // `vertexOfSource` it would find nothing.
        faces[at * 4 + corner] = vertex < 0 ? -1 : vertexOfSource[vertex];
      }
      polygonsAndGroups[at * 2] = firstPolygon + addedPolygons[face * 2];
      polygonsAndGroups[at * 2 + 1] = weld ? 0 : firstGroup + addedPolygons[face * 2 + 1];
      // A source without face slots counts as using its slot 0, which may have another number in
      // the merge.
      if (slots.amount > 1) faceSlots[at] = slots.slotOfSource[sourceSlots?.[face] ?? 0];
    }
  };
  if (!(await runInSlices(addedCount, SLICE, appendFaces, operation))) return;
  await nextTurn();
  // The last point at which cancelling takes effect. No `await` follows, so no other code gets to
  // see a target with new vertices and old faces.
  if (operation.aborting) return;

  // Both use the target's `_groupIndex` and update it; the numbers in `polygonsAndGroups` were
  // derived from its old value. `keepPartsInUse` also edits that array, so it has to run before
  // the array is handed over.
  if (weld) keepPartsInUse(target, polygonsAndGroups);
  else joinTrees(target, source);
  target.setVertices(vertices);
  target.setVertexColorsUsed(colors !== null);
  target.setVertexColors(colors);
  if (!colors) source.setVertexColorsUsed(false);
  target.setFaces(faces);
  target._hasOnlyTriangles &&= source._hasOnlyTriangles;
  target.setFaceUVs(faceUVs);
  target.setFacePolygonsAndGroups(polygonsAndGroups);
  target.setFaceTexturesUsed(slots.amount > 1);
  target.setFaceTextures(slots.amount > 1 ? faceSlots : null);
  targetObject.setMaterialMaps(slots.materialMaps);
  targetObject.setMaterialColors(slots.materialColors);
  targetObject.setMaterialParameters(slots.materialParameters);
  // Keeps the running count in step, so that the next merge starts behind these polygons without
  // going through all faces. When there is no such count, it is taken from the faces each time.
  if (target._temporaryPolygonCount !== undefined) target._temporaryPolygonCount += countPolygons(source);
}

/** An object of one part takes all faces into it; one with parts keeps them. */
function keepPartsInUse(target: Geometry, polygonsAndGroups: Uint32Array): void {
  target._groupIndex = 0;
  for (let at = 1; at < polygonsAndGroups.length; at += 2) {
    // Groups stand at the odd places. A target without children has all of them set to 0;
    // otherwise the index rises to the highest group still named by a face.
    if (target._groupObject._children.length === 0) polygonsAndGroups[at] = 0;
    else target._groupIndex = Math.max(target._groupIndex, polygonsAndGroups[at]);
  }
}

/**
 * The group tree of the source is moved, not copied: its root is changed and hung below the
 * target's. The shift has to equal `firstGroup` in `mergeInto`, or faces and tree would disagree.
 * With a target index of 2 and a source index of 1, groups 0 and 1 become 3 and 4, and the index
 * ends at 4.
 */
function joinTrees(target: Geometry, source: Geometry): void {
  source._groupObject.addIncrement(target._groupIndex + 1);
  source._groupObject._parent = target._groupObject;
  target._groupObject._children.push(source._groupObject);
  target._groupIndex += source._groupIndex + 1;
}

/** Keeps a second merge off the target until the work has ended, well or not. */
async function holdTarget(target: Geometry, work: () => Promise<void>): Promise<void> {
  // Raised before the first `await`, so a second call right after the first is already refused.
  // The `finally` lowers it after an error as well, otherwise the target would stay locked.
  target.__processingDepth++;
  try {
    await work();
  } finally {
    target.__processingDepth--;
  }
}

/**
 * Throws at the call itself instead of rejecting a promise. Only the target is checked and held,
 * so the caller has to leave the source alone until the merge has ended.
 */
function refuseWhileBusy(target: Geometry, call: string): void {
  if (target.__processingDepth > 0) {
    throw new Error(`Geometry already is being processed at moment of ${call} call`);
  }
}

/**
 * Adds a mesh to another: welded into one part, or as a part of its own. The target changes at the very end only, and
 * not at all when the operation was cancelled. What is drawn of it is the caller's to renew.
 */
export function mergeGeometry(
  target: Geometry,
  source: Geometry,
  weld: boolean | undefined,
  targetObject: Mesh,
  sourceObject: Mesh,
  operation?: LongOperation | null,
): Promise<void> {
  refuseWhileBusy(target, 'mergeGeometry');
  // Welding is the default. The promise also resolves when the operation was cancelled, so a
  // caller who needs to know must ask the operation.
  const work = () => mergeInto(target, source, weld ?? true, targetObject, sourceObject, cancelOnly(operation));
  return holdTarget(target, work);
}

async function appendBuffers(target: Geometry, source: Geometry): Promise<void> {
  const names = ['position', 'normal', 'color'] as const;
  const joined = names.map((name) => {
    const array = target.getAttribute(name).array as Float32Array;
    // All three attributes of the source are cut to the length of its positions, so each has to
    // hold three numbers per corner like those.
    return extendArray(
      array,
      (source.getAttribute(name).array as Float32Array).subarray(0, source.getPositions().length),
    );
  });
  await nextTurn();
  const corners = joined[0].length / 3;
  for (const [place, name] of names.entries()) target.setAttribute(name, new RenderAttribute(joined[place], 3));
  // These three start again at zero for all corners; earlier values of the target are not carried
  // over.
  target.setAttribute('barycentric', new RenderAttribute(new Float32Array(corners * 3), 3));
  target.setAttribute('edgestates', new RenderAttribute(new Float32Array(corners * 3), 3));
  target.setAttribute('selection', new RenderAttribute(new Uint8Array(corners), 1));
}

/** Appends only what is drawn of a geometry, without its topology. */
export function mergeBufferArrays(target: Geometry, source: Geometry): Promise<void> {
  refuseWhileBusy(target, 'mergeBufferArrays');
  return holdTarget(target, () => appendBuffers(target, source));
}

const functions = { mergeGeometry, mergeBufferArrays };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
