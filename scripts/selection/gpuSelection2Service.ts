/*
 * Finds how much of each element lies under a mask by drawing the elements in the colours of their
 * ids and counting pixels. The picking mode decides what is drawn: all visible objects, or the
 * faces, edges, vertices or lines of the first selected object. In the element modes solids that
 * may stand in front are drawn in a reserved id, so that they cover what lies behind them. Faces
 * too small for a pixel are added to the counts afterwards, and the whole answer is given
 * synchronously.
 */
import { Vector3 } from 'three';
import { THREEkv } from '../../kernel/base/namespace';
import type { Mesh, Profile, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import {
  addPlaces,
  countPixels,
  encodeFaceColors,
  OCCLUDER_ID,
  type PixelCount,
  writeIdColor,
} from '../../kernel/region/colorIds';
import { allLineIds, listLines, readEdge, segmentsOfLine } from '../../kernel/region/elements';
import { allIds } from '../../kernel/region/idLists';
import { LISTS_OF_FREE, listFreeVertices } from '../../kernel/scene/partTree';
import { gatherTriples } from '../../kernel/sculpt/vertexLists';
import { Services } from '../core/services';
import type { RegionPickingModeName } from '../tools/regionPickingModes';
import type { Corners } from './frustumSelectionService';
import { measureRectangle, PickingScene } from './gestures/pickingScene';
import { findSmallFaces } from './gestures/smallFaces';

/** By the id of an element; those that don't show are missing. */
export type PixelCounts = ReadonlyMap<number, PixelCount>;

/** Counts how much of each element a mask covers; which elements, the way of picking says. */
interface GpuSelection2Service {
  /**
   * The corners are ordered; the mask has four bytes for each of their pixels. Objects count by their place in the
   * scene's list, the lines of a sketch as edges, then splines, then arcs. Answers before it returns.
   */
  pick(...args: [...Corners, mask: ArrayLike<number>, done: (counts: PixelCounts) => void]): void;
}

declare module '../core/services' {
  interface ServiceMap {
    gpuSelection2Service: GpuSelection2Service;
  }
}

/**
 * Polygons and materials have no ids of their own in the picture: faces are drawn, and whoever
 * reads the counts gathers them into groups.
 */
const FACE_MODES: readonly RegionPickingModeName[] = ['findFace', 'findPolygon', 'findMaterial'];
/** In pixels. */
const POINT_SIZE = { mesh: 5, profile: 1 } as const;
/** Of its distance from the camera. */
const SURFACE_RETREAT = 1 / 1000;

/** Element after element gets so many vertices, in the colour of its id. */
function colorElements(ids: readonly number[], verticesEach: number): Float32Array {
  const colors = new Float32Array(ids.length * verticesEach * 3);
  // With ids [4, 9] and two vertices each there are 12 values; id 9 starts at vertex 1 * 2 = 2.
  for (let place = 0; place < ids.length; place++) writeIdColor(colors, place * verticesEach, verticesEach, ids[place]);
  return colors;
}

function addLines(scene: PickingScene, profile: Profile, idOf: (line: number) => number): void {
  const { geometry } = profile;
  const colors = new Float32Array(geometry.getPositions().length);
  writeIdColor(colors, 0, colors.length / 3, OCCLUDER_ID);
  for (const [place, line] of listLines(geometry, allLineIds(geometry)).entries()) {
    // Each segment owns two vertices in a row: segment 3 colours vertices 6 and 7. The id is the
    // line's place in the full list, or the same number for all lines when the whole sketch is one
    // object.
    for (const segment of segmentsOfLine(line)) writeIdColor(colors, segment * 2, 2, idOf(place));
  }
  scene.addLines(profile, geometry.getPositions(), colors);
}

function addEdges(scene: PickingScene, mesh: Mesh): void {
  const { geometry } = mesh;
  // Only free edges are drawn if the geometry lists them. The colours still carry the real edge
  // numbers, not the places in this shorter list.
  const edges = LISTS_OF_FREE.edge(geometry) ?? allIds(geometry.getEdgeAmount());
  const vertices = geometry.getVertices();
  const ends = new Float32Array(edges.length * 6);
  for (let end = 0; end < ends.length / 3; end++) {
    // Two ends per edge, in turn: end 5 is the second end of the edge at place 2.
    const vertex = readEdge(geometry, edges[end >> 1], end % 2 === 0 ? 'vertexA' : 'vertexB');
    for (let axis = 0; axis < 3; axis++) ends[end * 3 + axis] = vertices[vertex * 3 + axis];
  }
  scene.addLines(mesh, ends, colorElements(edges, 2));
}

function addVertices(scene: PickingScene, object: SceneObject): void {
  const { geometry } = object;
  const points = geometry.isMesh()
    ? geometry.getVertices()
    : geometry.getVertices().flatMap(({ x, y, z }) => [x, y, z]);
  const size = geometry.isMesh() ? POINT_SIZE.mesh : POINT_SIZE.profile;
  const vertices = (geometry.isMesh() && listFreeVertices(geometry)) || allIds(points.length / 3);
  // Points and colours are both built from the same list of vertices, which keeps each point with
  // its own id.
  scene.addPoints(object, new Float32Array(gatherTriples(points, vertices)), colorElements(vertices, 1), size);
}

/** It hides its far edges and vertices, but not those that lie on it. */
function addOwnSurface(scene: PickingScene, mesh: Mesh): void {
  const camera = Services.mainService.getViewport().getActiveCamera();
  // The offset pushes the surface back in depth, so that edges and vertices lying exactly on it
  // win against it.
  const { position } = scene.addSolid(mesh, OCCLUDER_ID, {
    polygonOffset: true,
    polygonOffsetFactor: 1,
    polygonOffsetUnits: 1,
  });
  position.addScaledVector(
    camera.getWorldDirection(new Vector3()),
    camera.position.distanceTo(position) * SURFACE_RETREAT,
  );
}

function addElements(scene: PickingScene, mode: RegionPickingModeName, subject: SceneObject): void {
  // Drawn faces already hide each other, so in that case the subject needs no extra surface.
  const showsFaces = isMesh(subject) && FACE_MODES.includes(mode);
  if (mode === 'findVertex') addVertices(scene, subject);
  else if (!isMesh(subject)) addLines(scene, subject, (line) => line);
  else if (mode === 'findEdge') addEdges(scene, subject);
  else scene.addFaces(subject, encodeFaceColors(subject.geometry.getFaceTriangles()));
  // In wireframe nothing hides edges, vertices or lines, so the covering solids are left out.
  if (!showsFaces && THREEkv.RENDERING_MODE === 'wireframe') return;
  for (const other of Services.threejsService.getAllObjects()) {
    if (other !== subject && other.visible && isMesh(other)) scene.addSolid(other, OCCLUDER_ID);
  }
  if (!showsFaces && isMesh(subject)) addOwnSurface(scene, subject);
}

/** The one whose faces are drawn, if any are. */
function findMeshOfFaces(): Mesh | undefined {
  // Goes by the same conditions as addElements. Were the two to differ, ids of edges or vertices
  // would be taken for faces.
  const [subject] = Services.threejsService.getSelectedObjects();
  const isOfFaces = FACE_MODES.includes(Services.regionSelectionService.getActivePickingModeName());
  return isOfFaces && subject && isMesh(subject) ? subject : undefined;
}

function fill(scene: PickingScene): void {
  const { regionSelectionService, threejsService } = Services;
  const mode = regionSelectionService.getActivePickingModeName();
  if (mode !== 'findObject') {
    const [subject] = threejsService.getSelectedObjects();
    // With no selected object the scene stays empty and the counts find nothing.
    if (subject && mode !== 'findPart') addElements(scene, mode, subject);
    return;
  }
  // The id is the place in the full list. A hidden object is skipped but keeps its number: if
  // object 1 is hidden, the next one is still 2, as the lasso expects when it looks objects up.
  for (const [id, object] of threejsService.getAllObjects().entries()) {
    if (!object.visible) continue;
    if (isMesh(object)) scene.addSolid(object, id);
    else addLines(scene, object, () => id);
  }
}

Services.addFactory(
  'gpuSelection2Service',
  (): GpuSelection2Service => ({
    pick(x1, y1, x2, y2, mask, done) {
      const { width } = measureRectangle(x1, y1, x2, y2);
      // Restores the user's view before it returns; the pixels are a copy that stays valid.
      const pixels = PickingScene.read([x1, y1, x2, y2], fill);
      const counts = countPixels(pixels, mask, width);
      const mesh = findMeshOfFaces();
      // Has to come before `done`, which may change the selection, and while the camera still
      // stands as it did for the picture.
      if (mesh) addPlaces(counts, findSmallFaces(mesh, [x1, y1, x2, y2], pixels), mask, width);
      done(counts);
    },
  }),
);
