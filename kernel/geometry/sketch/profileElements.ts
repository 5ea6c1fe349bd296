/*
 * Defines the records that make up a sketch and registers them on the THREEkv namespace as soon as
 * the module loads. Edges and curves name their vertices by index, while a vertex lists the ids of
 * the elements that use it, so both sides have to be brought back in step after a change. The
 * clone methods give arrays and vectors to the copy as new objects, so that it can be edited
 * without touching its source.
 */
import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import type * as contracts from '../contracts';
import { IntersectionPlane } from '../intersectionPlane';

declare module '../../base/namespace' {
  interface KernelMembers {
    ProfileVertex: typeof ProfileVertex;
    ProfileEdge: typeof ProfileEdge;
    ProfileSpline: typeof ProfileSpline;
    ProfileArc: typeof ProfileArc;
    ProfilePlane: typeof ProfilePlane;
  }
}

export class ProfileVertex extends Vector3 implements contracts.ProfileVertex {
  _ID = -1;
  edgeIds: number[] = [];
  splineIds: number[] = [];
  arcIds: number[] = [];
  _normal = new Vector3();
  _selected = false;
  _referenceID = -1;

  /**
   * Vector3's own clone passes on just x, y and z, so a field added to this class needs a line
   * here as well.
   */
  override clone(): this {
    const cloned = new ProfileVertex(this.x, this.y, this.z);
    cloned._ID = this._ID;
    cloned.edgeIds = [...this.edgeIds];
    cloned.splineIds = [...this.splineIds];
    cloned.arcIds = [...this.arcIds];
    cloned._normal.copy(this._normal);
    cloned._selected = this._selected;
    cloned._referenceID = this._referenceID;
    return cloned as this;
  }
}

export class ProfileEdge implements contracts.ProfileEdge {
  _ID = -1;
  _groupID = 0;
  /**
   * Slot of the edge's segment in the drawn buffers, -1 until it has been drawn.
   */
  _bufferIndex = -1;
  _selected = false;
  _referenceID = -1;
  _originID = -1;

  constructor(
    public a = -1,
    public b = -1,
  ) {}

  clone(): ProfileEdge {
    return Object.assign(new ProfileEdge(this.a, this.b), this);
  }
}

export class ProfileSpline implements contracts.ProfileSpline {
  _ID = -1;
  vertexIds: number[] = [];
  smoothness = 5;
  _groupID = 0;
  _bufferIndexes: number[] = [];
  _selected = false;

  clone(): ProfileSpline {
    return Object.assign(new ProfileSpline(), this, {
      vertexIds: [...this.vertexIds],
      _bufferIndexes: [...this._bufferIndexes],
    });
  }
}

export class ProfileArc implements contracts.ProfileArc {
  _ID = -1;
  vertexIds: number[] = [];
  /**
   * Number of segments reserved for the arc, even if its points fill fewer.
   */
  smoothness = 15;
  _groupID = 0;
  _bufferIndexes: number[] = [];
  _selected = false;
  _center = new Vector3();
  _v0 = new Vector3();
  _v1 = new Vector3();
  _v2 = new Vector3();
  _flipped = false;

  /**
   * The fresh arrays and vectors come last in the assignment, where they replace the shared
   * references copied from this arc.
   */
  clone(): ProfileArc {
    return Object.assign(new ProfileArc(), this, {
      vertexIds: [...this.vertexIds],
      _bufferIndexes: [...this._bufferIndexes],
      _center: this._center.clone(),
      _v0: this._v0.clone(),
      _v1: this._v1.clone(),
      _v2: this._v2.clone(),
    });
  }
}

/** A plane and the edges of a profile that lie in it. */
export class ProfilePlane extends IntersectionPlane {
  _ID = -1;
  _edgeIds: number[] = [];
  _selected = false;
}

Object.assign(THREEkv, { ProfileVertex, ProfileEdge, ProfileSpline, ProfileArc, ProfilePlane });
