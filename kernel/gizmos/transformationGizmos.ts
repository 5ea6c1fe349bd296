import { Color, type ShaderMaterial, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { HiddenObject3D } from '../geometry/hiddenObject3D';
import { MaterialUtils } from '../materials/materialUtils';
import '../scene/sceneMaterials';
import { TransformationGeometry } from './transformationGeometry';

declare module '../base/namespace' {
  interface KernelMembers {
    TransformationGizmos: typeof TransformationGizmos;
  }
}

/** What the handles of all sets are made of. */
const gizmoParameters = {
  /** Their material pales them and tints them yellow, so they are stronger and bluer than they show. */
  _colors: {
    greyish: new Color(0x5070b8),
    red: new Color(0xff0020),
    green: new Color(0x00c828),
    blue: new Color(0x0048ff),
    yellow: new Color(0xffe800),
  },
  /** In radians, by whole degrees. */
  _rotations: Array.from({ length: 361 }, (_, degrees) => (degrees * Math.PI) / 180),
  /** The normals of the coordinate planes. */
  _XZ: new Vector3(0, 1, 0),
  _XY: new Vector3(0, 0, 1),
  _YZ: new Vector3(1, 0, 0),
};

function makeGizmoMaterial(): ShaderMaterial {
  const material = MaterialUtils.shaderMaterial(gizmoParameters._colors.greyish);
  material.transparent = true;
  material.depthTest = false;
  material.uniforms.lightAmount.value = 0.2;
  return material;
}

/** What gizmos are made of: the shared shapes, and a material of which each part has a copy in its own colour. */
export class TransformationGizmos extends HiddenObject3D {
  static readonly parameters = gizmoParameters;
  readonly _gizmoTopArrowGeometry = TransformationGeometry.gizmoTopArrowGeometry;
  readonly _gizmoBottomGeometry = TransformationGeometry.gizmoBottomGeometry;
  readonly _gizmoBottomSnapGeometry = TransformationGeometry.gizmoBottomSnapGeometry;
  readonly _gizmoArrowGeometry = TransformationGeometry.gizmoArrowGeometry;
  readonly _gizmoArrowPlusGeometry = TransformationGeometry.gizmoArrowPlusGeometry;
  readonly _gizmoArrowMinusGeometry = TransformationGeometry.gizmoArrowMinusGeometry;
  readonly _scaleGizmoBottomArrowGeometry = TransformationGeometry.scaleGizmoBottomArrowGeometry;
  readonly _scaleGizmoArrowPlusGeometry = TransformationGeometry.scaleGizmoArrowPlusGeometry;
  readonly _scaleGizmoArrowMinusGeometry = TransformationGeometry.scaleGizmoArrowMinusGeometry;
  readonly _scaleGizmoTopGeometry = TransformationGeometry.scaleGizmoTopGeometry;
  readonly _rotateGizmoGeometry = TransformationGeometry.roatateGizmoGeometry;
  readonly _gizmoMaterial = makeGizmoMaterial();

  protected copyMaterial(color: Color): ShaderMaterial {
    const material = this._gizmoMaterial.clone();
    // A copied picture would never hear that its file has arrived.
    material.uniforms.tMatCap = this._gizmoMaterial.uniforms.tMatCap;
    material.uniforms.ink.value = color;
    return material;
  }
}

THREEkv.TransformationGizmos = TransformationGizmos;
