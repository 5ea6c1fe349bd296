import { BufferAttribute, BufferGeometry } from 'three';
import { pickTreeOf } from '../../kernel/base/pickTree';
import { workerScope } from '../../kernel/base/workerScope';
import { findOverlap, type SearchedFaces } from '../../kernel/region/extrusion/overlaps';

export interface OverlapRequest extends SearchedFaces {
  faceIds: Uint32Array;
}

const scope = workerScope<OverlapRequest, boolean>();

scope.onmessage = async ({ data }) => {
  const drawn = new BufferGeometry().setAttribute('position', new BufferAttribute(data.positions, 3));
  scope.postMessage(await findOverlap(data, pickTreeOf(drawn), data.faceIds));
};
