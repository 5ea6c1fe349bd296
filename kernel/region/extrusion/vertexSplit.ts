/*
 * Cuts the picked vertices loose from the faces around them and returns a mesh whose new vertices
 * can slide along the edges. Faces without a picked corner are kept; each other face gives way to
 * one small triangle per picked corner and a filling of the outline that is left. The new vertices
 * are shared through a map, so two faces with a common edge get the same id there and stay joined.
 * Everything is collected in one draft, which is finished after the last face.
 */
import { Vector3 } from 'three';
import type { Geometry, Ids } from '../../geometry/contracts';
import { cornersOfFace, readVertex } from '../../geometry/meshElements';
import { facesOfRegion, nameCorners } from '../../profile/fill/regionFaces';
import { type IndexTriple, type Point2, triangulateRegion } from '../../profile/fill/triangulate';
import { polygonOfFace } from '../elements';
import { flagsOf } from '../idLists';
import { MeshDraft, type MovingMesh, triangleFan } from './meshDraft';
import { measureNormal } from './pickedSurface';

/** So far a new vertex stays from whatever it would run into. */
const CLEARANCE = 0.01;
/** Faces are divided with the new vertices at this share of their edges. */
const TRIAL_SHARE = 0.25;

/**
 * The trial position only serves to divide the outline into faces; the draft never gets it.
 */
interface Entry {
  id: number;
  trial: Vector3;
}

/**
 * Flattens the outline onto two axes in the plane of the face and triangulates it there. An
 * outline of n corners must give n - 2 triangles, so 5 corners need 3; with another count a plain
 * fan is used.
 */
function fillOutline(outline: Entry[], normal: Vector3): number[][] {
  const ids = outline.map(({ id }) => id);
  const across = outline[1].trial.clone().sub(outline[0].trial).normalize();
  const up = new Vector3().crossVectors(normal, across);
  const triangles = triangulateRegion([outline.map(({ trial }): Point2 => [trial.dot(across), trial.dot(up)])]);
  if (triangles.length !== ids.length - 2) return triangleFan(ids);
  const clockwise = nameCorners(triangles, [ids]).map(([a, b, c]): IndexTriple => [c, b, a]);
  return facesOfRegion(clockwise, (id) => outline[ids.indexOf(id)].trial);
}

/** Cuts the corners at these vertices off their faces, with new vertices that slide along the edges. */
export function splitVertices(source: Geometry, vertexIds: Ids): MovingMesh {
  const draft = new MeshDraft(source);
  const amount = source.getVertexAmount();
  const isPicked = flagsOf(vertexIds, amount);
  const sliders = new Map<number, Entry>();
  // The key has a direction: with 100 vertices, 3 to 7 is 307 and 7 to 3 is 703. An edge with both
  // ends picked thus gets two new vertices.
  const slide = (from: number, to: number): Entry => {
    const known = sliders.get(from * amount + to);
    if (known) return known;
    const start = readVertex(source, from);
    const edge = readVertex(source, to).sub(start);
    // Two vertices that slide towards each other get half the edge each. On an edge of length 1
    // the limit is 0.49 with both ends picked and 0.99 with one; very short edges give 0.
    const limit = Math.max(0, edge.length() / (isPicked[to] ? 2 : 1) - CLEARANCE);
    const trial = start.addScaledVector(edge, TRIAL_SHARE);
    // Normalizing changes the edge in place, so the limit and the trial position have to be worked
    // out before.
    const entry = { id: draft.copyVertex(from, edge.normalize(), { limit }), trial };
    sliders.set(from * amount + to, entry);
    return entry;
  };
  for (let face = 0; face < source.getFaceAmount(); face++) {
    const corners = cornersOfFace(source, face);
    if (!corners.some((vertex) => isPicked[vertex])) {
      draft.keepFace(face);
      continue;
    }
    const add = (ids: number[]) => draft.addMovingFace(ids, polygonOfFace(source, face), face);
    const outline = Array.from(corners).flatMap((id, at) => {
      if (!isPicked[id]) return { id, trial: readVertex(source, id) };
      const [previous, next] = [corners.length - 1, 1].map((step) => slide(id, corners[(at + step) % corners.length]));
      add([id, next.id, previous.id]);
      return [previous, next];
    });
    for (const ids of fillOutline(outline, measureNormal(source, face, new Vector3()).normalize())) add(ids);
  }
  return draft.finish();
}
