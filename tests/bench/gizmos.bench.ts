import { BufferAttribute, BufferGeometry, Vector3 } from 'three';
import { describe } from 'vitest';
import '../../kernel/threekv';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { GuideCubes } from '../../kernel/gizmos/rulers/guideCubes';
import { Transformations } from '../../kernel/gizmos/transformations';
import { PhongMaterial } from '../../kernel/materials/meshMaterials';
import { SelectedObject } from '../../kernel/scene/selectedObject';
import { SurroundingBox } from '../../kernel/scene/surroundingBox';
import { Viewport } from '../../kernel/scene/viewport';
import { prepareGeometry } from '../kernel/quadCube';
import { bench } from './figures';
import { aimAtMillion, MODEL_SIZES, makeTriangleSoup } from './models';

function makeController(mesh: Mesh): Transformations {
  const selection = new SelectedObject();
  selection.objects = [mesh];
  return new Transformations(selection, new SurroundingBox().update(selection.objects), new Viewport());
}

async function makeSolid(soup: BufferGeometry): Promise<Mesh> {
  const geometry = new Geometry();
  geometry.convertFromBufferGeometry(soup);
  await geometry.mergeVerticesAndPopulateFaces();
  return new Mesh(await prepareGeometry(geometry), new PhongMaterial());
}

for (const size of MODEL_SIZES) {
  describe(`dragging a solid of ${size} triangles`, async () => {
    const mesh = await makeSolid(makeTriangleSoup(size));
    const controller = makeController(mesh);
    const { objects } = controller._selectedObject;
    const measure = (mode: string, amount: Vector3, stepAim: number) => {
      const set = controller._modeMap.get(mode);
      const begin = () => {
        controller.setMode(mode, objects);
        controller.storeParameters(objects, mode);
      };
      const step = () => set?.applyDelta(amount.clone(), new Vector3(1, 0, 0), true);
      bench(`${mode}: press`, begin, { aim: aimAtMillion(size, 150) });
      bench(`${mode}: one step`, step, { aim: aimAtMillion(size, stepAim), prepare: begin });
      bench(`${mode}: release`, () => controller.deactivateGizmo(), {
        aim: aimAtMillion(size, 1000),
        prepare: begin,
      });
    };
    measure('move', new Vector3(1, 0, 0), 4);
    measure('rotate', new Vector3(0, 1, 0), 4);
    measure('skew', new Vector3(1, 0, 0), 100);
    measure('bend', new Vector3(10, 0, 0), 100);
    measure('inflate', new Vector3(5, 0, 0), 100);

    const region = controller._regionParameters;
    const pick = () => {
      controller.setMode('move', objects);
      region._mesh = mesh;
      region._verticesToTransform = Array.from({ length: 1000 }, (_, vertex) => vertex);
      controller.setSelectionMode('region');
      controller.storeParameters(objects, 'move');
    };
    const stepRegion = () => controller._moveTransformation.applyToRegion(new Vector3(0.001, 0, 0));
    bench('a region of 1000 vertices: one step', stepRegion, { aim: 4, prepare: pick });
  });
}

describe('much around and inside the selection', async () => {
  const triangle = new BufferGeometry();
  const corners = Array.from({ length: 10_000 }, (_, part) => [part, 0, 0, part, 1, 0, part, 0, 1]).flat();
  triangle.setAttribute('position', new BufferAttribute(new Float32Array(corners), 3));
  const loose = await makeSolid(triangle);
  const parts = (loose.geometry as Geometry).getFacePolygonsAndGroups() ?? [];
  for (let face = 0; face < parts.length / 2; face++) parts[face * 2 + 1] = face;
  loose.geometry._groupIndex = parts.length / 2 - 1;
  const controller = makeController(loose);
  const group = () => controller.groupForIndividualTransformation();
  bench('finding 10,000 loose parts', group, { aim: 500 });

  const cubes = new GuideCubes();
  const camera = new Viewport().getActiveCamera();
  const placeOf = (side: number) => [side % 70, side % 7, side % 11, 'xyz'[side % 3] as 'x' | 'y' | 'z'];
  const sides = (count: number) => Array.from({ length: count }, (_, side) => placeOf(side)).flat();
  const [own, others] = [sides(6), sides(6 * 500)];
  const markSides = () => {
    cubes.own.place(own);
    cubes.others.place(others);
    cubes.followCamera(camera, 1);
    cubes.others.markLevelWith(cubes.own);
  };
  bench('marking the sides of 500 other objects: one step', markSides, { aim: 8 });
});
