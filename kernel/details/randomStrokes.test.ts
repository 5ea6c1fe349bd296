/*
 * Plays seeded random strokes on solids and checks what must survive them. BlindUser joins the
 * editing tool to stubs and swaps the geometry of its mesh after each edit that yields one; the
 * work function picks settings and places from one random source and reads that geometry anew each
 * round. Strokes that only add must leave a solid closed, with its volume and area. On broken
 * solids, where removing is allowed too, the strokes merely have to come to an end.
 */
import { BoxGeometry, CylinderGeometry, SphereGeometry, TorusGeometry, Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { makeCellCube, makeGeometry, makeSoupMesh, solidOf } from '../../tests/kernel/meshes';
import { makeRandom } from '../../tests/kernel/random';
import type { Geometry } from '../geometry/contracts';
import { Mesh } from '../geometry/mesh';
import { cornersOfFace, endsOfEdge } from '../geometry/meshElements';
import { PreviewHelper } from '../scene/previewHelper';
import { AddDetails } from './addDetails';
import type { DetailHits, DetailSettings, DetailsSurroundings } from './contracts';
import { removeEdgeFromMesh } from './edgeRemoval';
import { buildGeometry } from './meshArrays';
import { DetailsPreview } from './preview';

const ignore = () => {};
const LABEL = {
  show: ignore,
  hide: ignore,
  enable: ignore,
  disable: ignore,
  focus: ignore,
  setMin: ignore,
  setMax: ignore,
  setValue: ignore,
};

/** A user who works on a solid without a page. */
class BlindUser {
  readonly mesh: Mesh;
  readonly details: AddDetails;
  /**
   * Counts only edits that gave a mesh, so a test can tell real work from strokes that were all
   * refused.
   */
  strokes = 0;

  constructor(geometry: Geometry) {
    geometry.computeVertexEdgeRings(true);
    this.mesh = new Mesh(geometry);
    this.mesh.updateMatrixWorld();
    const surroundings: DetailsSurroundings = {
      object: this.mesh,
      label: LABEL,
      marks: { highlightEdge: ignore, highlightVertex: ignore, clear: ignore },
      preview: new DetailsPreview(new PreviewHelper()),
      gridSize: 1000,
      captionOf: () => '',
      warn: ignore,
      noteClick: ignore,
      setCancelToolPreviewOnUndo: ignore,
      // Plays the desk: computes the edit, builds its arrays into a geometry and puts that on the
      // mesh. An edit without a mesh changes nothing and is not counted.
      run: async ({ edit }) => {
        const arrays = edit()?.mesh;
        if (!arrays) return;
        expect(arrays.vertices.every(Number.isFinite)).toBe(true);
        this.mesh.geometry = await buildGeometry(arrays, this.mesh.geometry);
        this.strokes++;
      },
    };
    this.details = new AddDetails(surroundings);
  }

  /**
   * With the same place given twice this is a click. The release is awaited because a new geometry
   * is built asynchronously, and the next place must be picked on it.
   */
  async drag(press: DetailHits, release: DetailHits): Promise<void> {
    this.details.hover(press);
    this.details.press(press);
    this.details.drag(release);
    await this.details.release(release);
  }
}

/** A place on a face, at shares of its corners. */
function placeOn(geometry: Geometry, face: number, random: () => number): DetailHits {
  // Three corners are enough: in a quad the point lies within the triangle of its first three.
  const corners = [...cornersOfFace(geometry, face)].slice(0, 3);
  // The added 0.01 keeps every share above zero for a random value of 0, so the sum can be divided
  // by and the point stays off the sides. A source that always gives 1 yields three shares of 1.01
  // / 3.03, the centre of the triangle.
  const shares = corners.map(() => random() + 0.01);
  const sum = shares.reduce((total, share) => total + share);
  const point = new Vector3();
  for (const [at, corner] of corners.entries()) {
    point.addScaledVector(new Vector3().fromArray(geometry.getVertices(), corner * 3), shares[at] / sum);
  }
  return { object: [{ point, faceIndex: face }] };
}

function areaOf(geometry: Geometry): number {
  const place = (vertex: number) => new Vector3().fromArray(geometry.getVertices(), vertex * 3);
  return Array.from({ length: geometry.getFaceAmount() }, (_, face) => {
    const [first, ...others] = Array.from(cornersOfFace(geometry, face), place);
    // A fan of triangles from the first corner: slicing shifts the index by one, so others[at] is
    // the corner before this one. Lengths have no sign, so a hollow quad is measured rightly only
    // if the fan starts at its hollow corner or at the one opposite.
    return others.slice(1).reduce((sum, corner, at) => {
      return sum + others[at].clone().sub(first).cross(corner.clone().sub(first)).length() / 2;
    }, 0);
  }).reduce((sum, area) => sum + area);
}

async function work(user: BlindUser, random: () => number, strokes: number, mayRemove = false): Promise<void> {
  const choose = <Value>(...values: Value[]): Value => values[Math.floor(random() * values.length)];
  for (let round = 0; round < strokes; round++) {
    // Each choice draws from the random source, so adding, dropping or moving one changes all
    // later strokes of a seed. Naming 'edge' twice makes it twice as likely as 'vertex'.
    const settings: Partial<DetailSettings> = {
      addRemoveMode: mayRemove ? choose('add', 'remove', 'collapse') : 'add',
      edgeVertexMode: choose('edge', 'edge', 'vertex'),
      edgeMode: choose('drag', 'draw'),
      removeMode: choose('edge', 'vertex', 'face'),
      keepObjectManifold: choose(true, false),
      offset: choose(true, false),
      loopFinding: choose(true, false),
      ringFinding: choose(true, false),
      basedOn: choose('length', 'percentage'),
      segmentsAmountValue: choose(1, 2, 3),
    };
    user.details.setParameters(settings);
    const { geometry } = user.mesh;
    const face = Math.floor(random() * geometry.getFaceAmount());
    // Four strokes in five end on the face where they began; the others may end on any face.
    const isNear = random() < 0.8;
    const other = isNear ? face : Math.floor(random() * geometry.getFaceAmount());
    const [press, release] = [placeOn(geometry, face, random), placeOn(geometry, other, random)];
    const isDrawn =
      settings.addRemoveMode === 'add' && settings.edgeVertexMode === 'edge' && settings.edgeMode === 'draw';
    // When drawing edges or collapsing, a click at the start comes before the drag.
    if (isDrawn || settings.addRemoveMode === 'collapse') await user.drag(press, press);
    await user.drag(press, release);
    user.details.resetData();
  }
}

const soup = async (...source: Parameters<typeof makeSoupMesh>) => (await makeSoupMesh(...source)).geometry;

/** Each of its sides has quads with a hollow corner, as Remove leaves them. */
async function makeHollowCube(): Promise<Geometry> {
  const cube = await makeCellCube(2);
  const vertices = [...cube.getVertices()];
  const faces: number[] = [];
  for (let face = 0; face < cube.getFaceAmount(); face++) {
    const [a, b, c, d] = cornersOfFace(cube, face);
    // The id that the new vertex will get, read before its three numbers are pushed.
    const inner = vertices.length / 3;
    for (let axis = 0; axis < 3; axis++) {
      // The shares add up to 1, so the vertex stays in the plane of the cell. In a unit cell with
      // corners (0,0), (1,0), (1,1) it lands at (0.8, 0.3), inside the triangle of a, b and c.
      const [first, second, third] = [a, b, c].map((corner) => vertices[corner * 3 + axis]);
      vertices.push(first * 0.2 + second * 0.5 + third * 0.3);
    }
    // A quad that is hollow at the inner vertex and two triangles fill the cell together. Its
    // outer corners and sides stay as they were, so neighbouring cells still meet. The quad starts
    // at the hollow corner, as areaOf needs.
    faces.push(inner, a, b, c, c, d, inner, -1, d, a, inner, -1);
  }
  return makeGeometry(vertices, faces);
}

describe('random strokes', () => {
  test.each([
    ['a cube', () => makeCellCube(3)],
    ['a cube with hollow faces', makeHollowCube],
    ['a box of triangles', () => soup(new BoxGeometry(100, 60, 80))],
    ['a cylinder', () => soup(new CylinderGeometry(40, 40, 90, 12))],
    ['a torus', () => soup(new TorusGeometry(50, 20, 8, 12))],
    ['a ball', () => soup(new SphereGeometry(50, 10, 8))],
  ])('leave it closed, with its volume and area: %s', async (_, make) => {
    const user = new BlindUser(await make());
    const before = { volume: solidOf(user.mesh.geometry).volume, area: areaOf(user.mesh.geometry) };
    // The seeds share one user, so each goes on with the solid that the last one left: 45 rounds
    // in all.
    for (const seed of [1, 2, 3]) {
      await work(user, makeRandom(seed), 15);
      const { closed, volume } = solidOf(user.mesh.geometry);
      // The seed is compared along with the result so that a failure names it.
      expect([seed, closed]).toEqual([seed, true]);
      expect(volume / before.volume).toBeCloseTo(1, 6);
      expect(areaOf(user.mesh.geometry) / before.area).toBeCloseTo(1, 5);
    }
    // Without this the test would also pass if every stroke were refused.
    expect(user.strokes).toBeGreaterThan(15);
  });

  test('a vertex in a quad that is folded over the rim of a box keeps the rim', async () => {
    const box = await soup(new BoxGeometry(100, 100, 100));
    box.computeVertexEdgeRings(true);
    // The box is centred on the origin, so only the edge where the sides of positive y and z meet
    // has both its ends there.
    const isOnRim = (edge: number) =>
      [...endsOfEdge(box, edge)].every(
        (end) => box.getVertices()[end * 3 + 1] > 0 && box.getVertices()[end * 3 + 2] > 0,
      );
    const rim = Array.from({ length: box.getEdgeAmount() }, (_, edge) => edge).find(isOnRim) ?? expect.fail();
    const user = new BlindUser(await buildGeometry(removeEdgeFromMesh(box, rim), box));
    user.details.setParameters({ edgeVertexMode: 'vertex' });
    const place = placeOn(user.mesh.geometry, user.mesh.geometry.getFaceAmount() - 1, () => 1);
    await user.drag(place, place);
    // The eight corners and the new vertex make 9. New faces that cut across the rim instead of
    // following it would change the volume of 100 × 100 × 100.
    expect(solidOf(user.mesh.geometry)).toMatchObject({ vertices: 9, closed: true, volume: expect.closeTo(1e6, 3) });
  });

  test('a marker that lies before another face leaves that face alone', async () => {
    const user = new BlindUser(await makeCellCube(3));
    user.details.setParameters({ edgeVertexMode: 'vertex', snapToNeighbors: true });
    const { geometry } = user.mesh;
    const place = placeOn(geometry, 4, () => 1);
    // Every marker has the point and face of the hit itself; only its index names another vertex.
    const others = Array.from({ length: geometry.getVertexAmount() }, (_, index) => ({ index, ...place.object[0] }));
    const corners = cornersOfFace(geometry, 4);
    for (const marker of others.filter(({ index }) => !corners.includes(index)).slice(0, 8)) {
      await user.drag(place, { ...place, vertexPoints: [marker] });
      expect(solidOf(user.mesh.geometry).closed).toBe(true);
      // Back to the untouched cube, so that each marker is tried on the same faces and ids.
      user.mesh.geometry = geometry;
    }
  });

  test('on broken solids end, whatever is added or taken away', async () => {
    for (const seed of [1, 2, 3, 4]) {
      const random = makeRandom(seed);
      const broken = await makeCellCube(3, () => random() < 0.3);
      // Three faces at one edge, and one without area.
      const faces = [
        ...broken.getFaces(),
        ...broken.getFaces().subarray(0, 2),
        broken.getVertexAmount() - 1,
        -1,
        0,
        1,
        1,
        -1,
      ];
      // Faces take four slots and parts two numbers, hence half the length: the face's own number,
      // then group 0. Two faces give 0,0,1,0.
      const arrays = {
        vertices: broken.getVertices(),
        vertexColors: null,
        faces: Int32Array.from(faces),
        faceTextures: null,
        facePolygonsAndGroups: Uint32Array.from({ length: faces.length / 2 }, (_, at) => (at % 2 ? 0 : at / 2)),
      };
      // One random source both breaks the cube and drives the strokes, so a seed fixes the whole
      // run. Nothing is asked of the final shape.
      await work(new BlindUser(await buildGeometry(arrays, broken)), random, 40, true);
    }
  });
});
