import type { LongOperation } from '../../base/slices';
import { type FinishedFaces, type FinishSource, finishFaces } from './finishFaces';
import { type EdgeSource, type EdgeTable, listEdges } from './listEdges';
import { type TriangleSoup, type WeldedMesh, weldTriangles } from './weldTriangles';

interface PassSources {
  weldTriangles: TriangleSoup;
  listEdges: EdgeSource;
  finishFaces: FinishSource;
}

interface PassResults {
  weldTriangles: WeldedMesh;
  /** Nothing when the pass was aborted. */
  listEdges: EdgeTable | undefined;
  finishFaces: FinishedFaces;
}

export type PassName = keyof PassSources;
export type PassSource<Name extends PassName> = PassSources[Name];
export type PassResult<Name extends PassName> = PassResults[Name];

type PassTable = {
  [Name in PassName]: (source: PassSource<Name>, operation?: LongOperation | null) => Promise<PassResult<Name>>;
};

/** Long passes over a mesh that know nothing but arrays, so that any thread can run them. */
export const meshPasses: PassTable = { weldTriangles, listEdges, finishFaces };

export type PassRunner = <Name extends PassName>(
  name: Name,
  source: PassSource<Name>,
  operation?: LongOperation | null,
) => Promise<PassResult<Name>>;

/** A thread of its own takes longer to start than smaller meshes need. */
const MOST_FACES_HERE = 50_000;

let runElsewhere: PassRunner | undefined;

/** From now on large meshes are worked on elsewhere. */
export function sendLargePassesTo(runner: PassRunner): void {
  runElsewhere = runner;
}

export function runMeshPass<Name extends PassName>(
  name: Name,
  faceAmount: number,
  source: PassSource<Name>,
  operation?: LongOperation | null,
): Promise<PassResult<Name>> {
  if (runElsewhere && faceAmount > MOST_FACES_HERE) return runElsewhere(name, source, operation);
  return meshPasses[name](source, operation);
}
