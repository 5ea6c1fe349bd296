/*
 * Rewrites a mesh's material slots, either from painted colours or for a selection of faces. Both
 * ways gather rows in a SlotCollector, which copies from the mesh's old tables, then renumber the
 * byte per face, and call apply at the end to replace the tables. Until then the numbers given to
 * add and slotKey mean old slots, while those that come back are new ones. When the collector is
 * full, faces are sent to a slot that exists and a warning is reported.
 */
import { Color } from 'three';
import { hooks } from '../../base/hooks';
import { PointTable } from '../../base/weld';
import type { Geometry, Ids, Mesh } from '../contracts';
import { slotKey } from './slotMaterial';
import { MOST_SLOTS, SlotCollector } from './slotTables';

const paint = new Color();

function warnOfLostSlots(): void {
  hooks.reportWarning(`A solid takes at most ${MOST_SLOTS} materials; further ones were replaced by the nearest.`);
}

/** The faces' slots to write into: the live list when slots are in use, else a new one full of slot 0. */
function slotsOfFaces(geometry: Geometry): Uint8Array {
  const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
  return slots ?? new Uint8Array(geometry.getFaceAmount());
}

function assignSlots(geometry: Geometry, slots: Uint8Array): void {
  geometry.setFaceTextures(slots);
  geometry.setFaceTexturesUsed(true);
}

/** One slot for every distinct pair of old slot and painted colour. */
export function turnPaintIntoSlots(mesh: Mesh): void {
  const { geometry } = mesh;
  const faceSlots = slotsOfFaces(geometry);
  const triangles = geometry.getFaceTriangles();
  const colors = geometry.getColors();
  const collector = new SlotCollector(mesh);
  const byKey = new Map<string, number>();
  const paints = Array.from({ length: mesh.getMaterialCount() }, () => new PointTable());
  const slotOfPaint = paints.map((): number[] => []);
  let lost = false;

  const makeSlot = (slot: number): number => {
    const key = slotKey(mesh, slot, { color: paint });
    const known = byKey.get(key);
    if (known !== undefined) return known;
    // With 256 slots collected, the next new look borrows the nearest one; its key is remembered
    // as well, so the search isn't repeated for it.
    lost ||= collector.count === MOST_SLOTS;
    const made = lost ? collector.nearest(paint.toArray()) : collector.add(slot, paint.toArray());
    byKey.set(key, made);
    return made;
  };

  for (let face = 0; face < geometry.getFaceAmount(); face++) {
    const slot = faceSlots[face];
    // The first corner of the first drawn triangle decides for the whole face; triangle 4 starts
    // at value 36.
    const corner = triangles[face * 2] * 9;
    const painted = paints[slot].add(colors[corner], colors[corner + 1], colors[corner + 2]);
    if (slotOfPaint[slot][painted] === undefined) {
      // makeSlot reads the shared paint, so this has to come before the call.
      paint.fromArray(colors, corner);
      slotOfPaint[slot][painted] = makeSlot(slot);
    }
    faceSlots[face] = slotOfPaint[slot][painted];
  }
  if (lost) warnOfLostSlots();
  collector.apply();
  if (!geometry.areFaceTexturesUsed()) assignSlots(geometry, faceSlots);
}

/** Gives the faces slots of their own, copied from those they had; with `single` one slot for them all. */
export function turnSelectionIntoSlots(mesh: Mesh, faceIds: Ids, single: boolean): void {
  const { geometry } = mesh;
  const collector = new SlotCollector(mesh);
  if (!geometry.areFaceTexturesUsed()) {
    // Without slots in use the row in force is slot 0. Choosing all faces needs one copy of it;
    // otherwise a second copy, slot 1, goes to the chosen faces.
    collector.add(0);
    if (faceIds.length !== geometry.getFaceAmount()) {
      collector.add(0);
      const faceSlots = new Uint8Array(geometry.getFaceAmount());
      for (let index = 0; index < faceIds.length; index++) faceSlots[faceIds[index]] = 1;
      assignSlots(geometry, faceSlots);
    }
    collector.apply();
    return;
  }

  const faceSlots = slotsOfFaces(geometry);
  const given = new Uint8Array(geometry.getFaceAmount());
  const givenSlots = new Set<number>();
  for (let index = 0; index < faceIds.length; index++) {
    given[faceIds[index]] = 1;
    givenSlots.add(faceSlots[faceIds[index]]);
  }
  const stillUsed = new Uint8Array(mesh.getMaterialCount());
  for (let face = 0; face < given.length; face++) if (!given[face]) stillUsed[faceSlots[face]] = 1;

  const kept = new Map<number, number>();
  // Kept slots are added first and close up: if old slots 0 and 2 are still used, they become 0
  // and 1.
  for (const [slot, used] of stillUsed.entries()) if (used) kept.set(slot, collector.add(slot));
  const own = new Map<number, number>();
  let lost = false;
  for (const slot of givenSlots) {
    const [first] = own.values();
    const isFull = collector.count === MOST_SLOTS;
    lost ||= isFull && !(single && first !== undefined);
    if (single && first !== undefined) own.set(slot, first);
    else own.set(slot, isFull ? (kept.get(slot) ?? MOST_SLOTS - 1) : collector.add(slot));
  }
  for (let face = 0; face < given.length; face++) {
    // The old number is read before it is overwritten, and each face is visited once.
    faceSlots[face] = (given[face] ? own : kept).get(faceSlots[face]) ?? 0;
  }
  if (lost) warnOfLostSlots();
  collector.apply();
}
