import { Vector3 } from 'three';
import type { Ids } from '../geometry/contracts';
import { falloff, SculptBaseBrush } from './baseBrush';
import type { Picking } from './picking';
import { smoothTangent } from './smoothing';
import { MASK, paintOf } from './vertexLists';

/** How a brush's stamps differ from those of the others. */
export interface BrushTraits {
  /** When the falloff is measured from where a vertex was at the stroke's first touch, instead of where it is. */
  proxies: 'always' | 'unlessAccumulating' | 'never';
  refines: boolean;
  culls: boolean;
  usesAlpha: boolean;
  /** The faces are evened out along the surface afterwards. */
  relaxes: boolean;
}

/** Moves the position in place. The weight is the falloff times the mask; `toCenter` is from where that was measured. */
type Displace = (position: Vector3, weight: number, toCenter: Vector3, vertex: number) => void;

const position = new Vector3();
const toCenter = new Vector3();

/** One routine for the stamps of all brushes that move vertices; each adds its traits and its deformation. */
export abstract class DeformingBrush extends SculptBaseBrush {
  protected abstract readonly traits: BrushTraits;

  stroke(picking: Picking): void {
    const { refines, culls, usesAlpha, relaxes } = this.traits;
    if (this.#measuresFromProxies()) this.updateProxy(picking.getPickedVertices());
    const reached = refines ? this.dynamicTopology(picking) : picking.getPickedVertices();
    const vertices = culls ? this.cull(reached, picking) : reached;
    picking.setIdAlpha(usesAlpha ? this._idAlpha : 'alphaNone');
    if (usesAlpha) picking.updateAlpha(this._lockPosition);
    this.change(vertices, () => {
      this.deform(vertices, picking);
      if (relaxes) smoothTangent(this.geometry, vertices, 1);
    });
  }

  protected abstract deform(vertices: Uint32Array, picking: Picking): void;

  /** One pass over the vertices that the brush moves at all; the weight includes the stamp's. */
  protected displace(vertices: Ids, center: Vector3, picking: Picking, move: Displace): void {
    const positions = this.geometry.getVertices();
    const references = this.#measuresFromProxies() ? this.geometry._vertexData._vertProxy : positions;
    const { materials } = paintOf(this.geometry);
    const radius = picking.getLocalRadius();
    for (let index = 0; index < vertices.length; index++) {
      const at = vertices[index] * 3;
      toCenter.fromArray(references, at).negate().add(center);
      position.fromArray(positions, at);
      const weight =
        falloff(toCenter.length() / radius) *
        materials[at + MASK] *
        picking.getAlpha(position.x, position.y, position.z);
      if (weight === 0) continue;
      move(position, weight, toCenter, vertices[index]);
      position.toArray(positions, at);
    }
  }

  #measuresFromProxies(): boolean {
    const { proxies } = this.traits;
    if (proxies === 'never' || this.geometry.isDynamic()) return false;
    return proxies === 'always' || !(this._accumulate || this._lockPosition);
  }
}
