import { Vector3 } from 'three';
import { bench, describe } from 'vitest';
import '../../kernel/threekv';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { Transformations } from '../../kernel/gizmos/transformations';
import { PhongMaterial } from '../../kernel/materials/meshMaterials';
import { SelectedObject } from '../../kernel/scene/selectedObject';
import { SurroundingBox } from '../../kernel/scene/surroundingBox';
import { Viewport } from '../../kernel/scene/viewport';
import { prepareGeometry } from '../kernel/quadCube';
import { MODEL_SIZES, makeTriangleSoup } from './models';

const ONCE = { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 };

for (const size of MODEL_SIZES) {
  describe(`dragging a solid of ${size} triangles`, async () => {
    const geometry = new Geometry();
    geometry.convertFromBufferGeometry(makeTriangleSoup(size));
    await geometry.mergeVerticesAndPopulateFaces();
    const mesh = new Mesh(await prepareGeometry(geometry), new PhongMaterial());
    const selection = new SelectedObject();
    selection.objects = [mesh];
    const box = new SurroundingBox().update(selection.objects);
    const controller = new Transformations(selection, box, new Viewport());
    const measure = (mode: string, amount: Vector3) => {
      const set = controller._modeMap.get(mode);
      const begin = () => {
        controller.setMode(mode, selection.objects);
        controller.storeParameters(selection.objects, mode);
      };
      bench(`${mode}: press`, begin, ONCE);
      bench(`${mode}: one step`, () => set?.applyDelta(amount.clone(), new Vector3(1, 0, 0), true), {
        ...ONCE,
        setup: begin,
      });
    };
    measure('move', new Vector3(1, 0, 0));
    measure('skew', new Vector3(1, 0, 0));
    measure('bend', new Vector3(10, 0, 0));
  });
}
