import type { Mesh, Profile, ProfileGeometry } from '../../../kernel/geometry/contracts';
import { completeTopology } from '../../../kernel/geometry/drawn/completion';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { fixNonManifoldFaces } from '../../../kernel/mesh/cutting/tJunctions';
import { removeDuplicates } from '../../../kernel/mesh/duplicates';
import { removeInnerFaces } from '../../../kernel/mesh/innerFaces';
import { removeDuplicates as removeDuplicateLines } from '../../../kernel/profile/editing/profileTidying';
import { checkIfCoplanar, cleanProfileGeometry } from '../../../kernel/profile/fill/flatProfile';
import { findLooseChains } from '../../../kernel/region/looseChains';
import { copyWithoutLines } from '../../../kernel/region/subsets';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { rebuildDrawing } from '../../edit/objectContent';
import { hasParts } from '../../modelling/csg/groupParts';
import type { WorkProgress } from '../../tools/longWork';

export type CleanSettings = {
  removeDuplicates: boolean;
  removeSmallDetails: boolean;
  precision: number;
  fixNonManifold: boolean;
  removeInner: boolean;
  removeInnerEdges: boolean;
  removeLooseEdges: boolean;
};

/** What a step has removed, or that there was nothing for it to do. */
export interface Finding {
  isEmpty: boolean;
  tell(): void;
}

const MESSAGE_TIME = 4000;

const succeed = (message: string) => Services.notificationsManager.success(message, MESSAGE_TIME);

function find(nothing: string, success: string, counts: Record<string, number>): Finding {
  const isEmpty = Object.values(counts).every((count) => count === 0);
  return {
    isEmpty,
    tell() {
      if (isEmpty) Services.notificationsManager.information(text(nothing), MESSAGE_TIME);
      else succeed(text(success, counts));
    },
  };
}

function countMesh(mesh: Mesh) {
  const { geometry } = mesh;
  return {
    polygon: geometry.getPolygonAmount(),
    face: geometry.getFaceAmount(),
    edge: geometry.getEdgeAmount(),
    vertex: geometry.getVertexAmount(),
  };
}

async function weld(mesh: Mesh, { removeSmallDetails, precision }: CleanSettings, progress: WorkProgress) {
  const before = countMesh(mesh);
  const { polygonAmount, nonConvexQuadAmount } = await removeDuplicates(mesh, progress, removeSmallDetails, precision);
  await rebuildDrawing(mesh);
  const after = countMesh(mesh);
  const findings = [
    find('tools/utilities/noDuplicatesToRemove', 'tools/utilities/removeDuplicatesSuccessMesh', {
      polygon: before.polygon - polygonAmount,
      face: before.face + nonConvexQuadAmount - after.face,
      edge: Math.max(0, before.edge - after.edge),
      vertex: before.vertex - after.vertex,
    }),
  ];
  if (nonConvexQuadAmount > 0) {
    const message = text('tools/utilities/removeNonConvexFaces', { quads: nonConvexQuadAmount });
    findings.push({ isEmpty: false, tell: () => succeed(message) });
  }
  return findings;
}

async function closeCracks(mesh: Mesh, progress: WorkProgress): Promise<Finding> {
  const { geometry } = mesh;
  const before = geometry.getFaceAmount();
  await completeTopology(geometry, mesh.getMaterialParameters());
  geometry.initEdgeTypes();
  geometry._vertexData.initVertexRings();
  await fixNonManifoldFaces(geometry, [], null, progress);
  const face = geometry.getFaceAmount() - before;
  return find('tools/utilities/noNonManifoldEdgesToFix', 'tools/utilities/fixNonManifoldSuccessMesh', { face });
}

async function dropInnerFaces(mesh: Mesh, progress: WorkProgress): Promise<Finding> {
  const before = countMesh(mesh);
  // A cancel ends the search for duplicates early, and still leaves no inner faces behind.
  const polygons = await removeInnerFaces(mesh, progress.aborting ? null : progress);
  const after = countMesh(mesh);
  return find('tools/utilities/noInnerFacesToRemove', 'tools/utilities/removeInnerSuccessMesh', {
    polygon: before.polygon - polygons,
    face: before.face - after.face,
    vertex: before.vertex - after.vertex,
  });
}

/** Works on the mesh itself. After a cancel it is whole, and as clean as it had become. */
export async function cleanMesh(mesh: Mesh, settings: CleanSettings, progress: WorkProgress): Promise<Finding[]> {
  const findings: Finding[] = [];
  if (settings.removeDuplicates) {
    progress.beginStage('Removing Duplicates', 1);
    findings.push(...(await weld(mesh, settings, progress)));
  }
  if (settings.fixNonManifold && !progress.aborting) {
    progress.beginStage('Cuting intersecting edges', 1);
    findings.push(await closeCracks(mesh, progress));
  }
  if (settings.removeInner) {
    progress.beginStage('Removing Inner Faces', 1);
    findings.push(await dropInnerFaces(mesh, progress));
  }
  progress.beginStage('Finalizing Geometry Cleaning');
  await rebuildDrawing(mesh);
  return findings;
}

const countLines = (geometry: ProfileGeometry) => ({
  spline: geometry.getSplineAmount(),
  arc: geometry.getArcAmount(),
  edge: geometry.getEdgeAmount(),
  vertex: geometry.getVertexAmount(),
});

/** Works on the sketch itself. After a cancel it is whole, and as clean as it had become. */
export async function cleanSketch(
  profile: Profile,
  settings: CleanSettings,
  progress: WorkProgress,
): Promise<Finding[]> {
  const { removeDuplicates: welds, removeInnerEdges, removeLooseEdges } = settings;
  const before = countLines(profile.geometry);
  if (welds) {
    progress.beginStage('Removing Duplicates', 1);
    await removeDuplicateLines(profile, progress);
  }
  const plane = new IntersectionPlane(false);
  const isFlat = checkIfCoplanar(profile.geometry, plane);
  const cleansPaths = isFlat && (removeInnerEdges || removeLooseEdges);
  const counts = { spline: 0, arc: 0, edge: 0, vertex: 0 };
  const count = (from: typeof counts, to: typeof counts) => {
    for (const name of ['spline', 'arc', 'edge', 'vertex'] as const) counts[name] += from[name] - to[name];
  };
  count(before, countLines(profile.geometry));
  let joinsParts = false;
  if (!progress.aborting && cleansPaths) {
    const { geometry } = profile;
    const result = await cleanProfileGeometry(profile, plane, removeInnerEdges, removeLooseEdges, progress);
    // What a cut adds hides what is removed: squares that overlap lose two corners for two crossings.
    counts.edge += result.edgeDifference + result.cutEdges;
    counts.vertex += result.vertexDifference + result.cutVertices;
    joinsParts = hasParts(profile) && profile.geometry !== geometry;
  } else if (!progress.aborting && removeLooseEdges) {
    const welded = countLines(profile.geometry);
    profile.geometry = copyWithoutLines(profile.geometry, findLooseChains(profile.geometry));
    count(welded, countLines(profile.geometry));
  }
  profile.geometry.drawGeometry();
  profile.geometry.computeVertexRings();
  if (!welds && !removeLooseEdges && !cleansPaths) return [];
  const success = cleansPaths
    ? 'tools/utilities/removeDuplicatesSuccessProfileVerticesEdges'
    : 'tools/utilities/removeDuplicatesSuccessProfile';
  const found = find('tools/utilities/noDuplicatesToRemove', success, counts);
  if (found.isEmpty || !joinsParts) return [found];
  return [found, { isEmpty: false, tell: () => warn('messages/geomClean/partsJoined') }];
}
