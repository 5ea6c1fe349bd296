import type { Vector3 } from 'three';
import { copyAtOnce } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import { PairTable } from '../../base/pairTable';
import type { LongOperation } from '../../base/slices';
import type { Geometry, Ids } from '../contracts';
import { buildEdges } from './edgeBuild';
import { sortEdgesIntoPaths } from './edgePaths';

const BORDER = 1;

/** The edges between the faces of a mesh, and where each is drawn. */
export class EdgeData {
  /** Six values per edge: two vertices, two places in the edge states, two faces. */
  _edges: Int32Array = new Int32Array(0);
  _edgeInnerFlags: Uint8Array = new Uint8Array(0);
  _edgeSelectionFlags: Uint8Array = new Uint8Array(0);
  /** The sides of the faces while sculpting: 1 where only one face has the side. */
  _edgeTypes: Uint8Array = new Uint8Array(0);
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  clone(owner: Geometry, copyArray = copyAtOnce): EdgeData {
    const copy = new EdgeData(owner);
    copy._edges = copyArray(this._edges);
    copy._edgeInnerFlags = copyArray(this._edgeInnerFlags);
    copy._edgeSelectionFlags = copyArray(this._edgeSelectionFlags);
    return copy;
  }

  /** Builds the edge table from the faces; an aborted build leaves the old table in use. */
  async populateEdges(operation?: LongOperation | null): Promise<Geometry | false> {
    return (await buildEdges(this._geometry, operation)) ? this._geometry : false;
  }

  initEdgeTypes(): void {
    const faces = this._geometry.getFaces();
    const count = this._geometry.getFaceAmount();
    const sides = new PairTable(count * 2);
    const faceEdges = new Int32Array(count * 4).fill(-1);
    let uses = new Uint8Array(count * 4);
    for (let face = 0; face < count * 4; face += 4) {
      const last = faces[face + 3] < 0 ? 2 : 3;
      for (let corner = 0; corner <= last; corner++) {
        const side = sides.add(faces[face + corner], faces[face + (corner === last ? 0 : corner + 1)]);
        faceEdges[face + corner] = side;
        if (uses[side] <= BORDER) uses[side]++;
      }
    }
    uses = uses.slice(0, sides.size);
    this._edgeTypes = uses;
    this._geometry._faceData._faceEdges = faceEdges;
  }

  getEdgeTypes(): Uint8Array {
    return this._edgeTypes;
  }

  sortEdgesIntoPaths(edgeIds: Ids, normal: Vector3, closedFlags: boolean[] = []): Uint32Array {
    return sortEdgesIntoPaths(this._geometry, edgeIds, normal, closedFlags);
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    EdgeData: typeof EdgeData;
  }
}

THREEkv.EdgeData = EdgeData;
