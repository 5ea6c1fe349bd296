import { BufferAttribute, BufferGeometry } from 'three';
import { pickTreeOf } from '../../kernel/base/pickTree';
import { workerScope } from '../../kernel/base/workerScope';
import { findOverlap, type SearchedFaces } from '../../kernel/region/extrusion/overlaps';

export interface OverlapRequest extends SearchedFaces {
  faceIds: Uint32Array;
}

const scope = workerScope<OverlapRequest, boolean>();

async function search(request: OverlapRequest): Promise<void> {
  const drawn = new BufferGeometry().setAttribute('position', new BufferAttribute(request.positions, 3));
  scope.postMessage(await findOverlap(request, pickTreeOf(drawn), request.faceIds));
}

// A rejection would stay inside the worker; an error reaches the page.
scope.onmessage = ({ data }) => search(data).catch(reportError);
