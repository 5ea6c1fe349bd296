import { BufferAttribute, BufferGeometry } from 'three';
import { STLLoader } from 'three/addons/loaders/STLLoader.js';
import { hooks } from '../base/hooks';
import { THREEkv } from '../base/namespace';

/** The shapes of all handles with the files they come from. */
const FILES = {
  gizmoTopArrow: 'gizmoTopArrow',
  gizmoBottom: 'gizmoBottom',
  gizmoBottomSnap: 'gizmoBottomSnap',
  gizmoArrow: 'gizmoArrow',
  gizmoArrowPlus: 'gizmoArrow_plus',
  gizmoArrowMinus: 'gizmoArrow_minus',
  scaleGizmoBottomArrow: 'scaleGizmoArrow',
  scaleGizmoArrowPlus: 'scaleGizmoArrow_plus',
  scaleGizmoArrowMinus: 'scaleGizmoArrow_minus',
  scaleGizmoTop: 'scaleGizmoTop',
  roatateGizmo: 'rotateGizmo',
  doubleArrow: 'doubleArrow',
} as const;

export type ShapeName = keyof typeof FILES;

type ShapeMembers = { readonly [Name in ShapeName as `${Name}Geometry`]: BufferGeometry };

/** The shapes that all handles share. Each is there from the start and fills when its file has arrived. */
interface TransformationGeometryMembers extends ShapeMembers {
  init(): void;
}

declare module '../base/namespace' {
  interface KernelMembers {
    TransformationGeometry: TransformationGeometryMembers;
  }
}

const names = Object.keys(FILES) as ShapeName[];
const shapes = Object.fromEntries(names.map((name) => [`${name}Geometry`, new BufferGeometry()])) as ShapeMembers;

/** The handles' material reads vertex colours, so every shape needs them, and white leaves the handle its own colour. */
function fillShape(shape: BufferGeometry, loaded: BufferGeometry): void {
  const corners = loaded.getAttribute('position').count;
  loaded.setAttribute('color', new BufferAttribute(new Float32Array(corners * 3).fill(1), 3));
  loaded.computeVertexNormals();
  loaded.computeBoundingBox();
  loaded.computeBoundingSphere();
  shape.copy(loaded);
}

export const TransformationGeometry: TransformationGeometryMembers = {
  ...shapes,
  init() {
    const loader = new STLLoader();
    for (const name of names) {
      const address = hooks.resolveAddress(`~currentDeployment/stl-files/gizmos/${FILES[name]}.stl`);
      loader.load(
        address,
        (loaded) => fillShape(TransformationGeometry[`${name}Geometry`], loaded),
        undefined,
        () => hooks.reportWarning(`Unable to load the handle shape ${address}`),
      );
    }
  },
};

THREEkv.TransformationGeometry = TransformationGeometry;
