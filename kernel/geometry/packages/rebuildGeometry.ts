/*
 * Makes geometries with filled buffers and bounds from stored packages and undo records. A packer
 * first unpacks the data, then the buffers are built from the topology, and finishRebuild computes
 * the bounds last, when there is something to measure. Meshes and sketches part ways in between: a
 * sketch from a package is drawn here, one from an undo record is not. Two of the functions are
 * also published on THREEkv.GeometryUtils.
 */
import { hooks } from '../../base/hooks';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { Geometry, ProfileGeometry } from '../contracts';
import { completeTopology } from '../drawn/completion';
import { extractFromVerticesAndFaces } from '../drawn/renderBuffers';
import type { UndoRedoGeometryPackage } from './contracts';
import { GeometryPacker } from './geometryPacker';
import { fingerprintOfMesh } from './meshFingerprint';
import type { LoadedObjectPackage } from './objectPackage';
import { UndoRedoGeometryPacker } from './undoGeometryPacker';

type AnyGeometry = Geometry | ProfileGeometry;

/**
 * Waits for the build, whether it answers a promise or not. The action ends even when the build
 * throws, and the error still reaches the caller.
 */
async function buildBuffers(build: () => unknown): Promise<void> {
  const action = hooks.startAction('populating buffers from topology data');
  try {
    await build();
  } finally {
    action.done();
  }
}

function finishRebuild<Kind extends AnyGeometry>(geometry: Kind, markChanged: boolean): Kind {
  // three.js uploads an attribute again once needsUpdate is set. Without markChanged the list is
  // empty and nothing is flagged; an attribute the geometry lacks is skipped.
  for (const name of markChanged ? ['position', 'normal', 'color'] : []) {
    if (geometry.hasAttribute(name)) geometry.getAttribute(name).needsUpdate = true;
  }
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  return geometry;
}

/** Makes a geometry of a stored package that can be drawn. */
export async function rebuildFromExtractedGeometryData(
  source: LoadedObjectPackage,
  markChanged = false,
): Promise<AnyGeometry> {
  const geometry = new GeometryPacker().unpack(source);
  await buildBuffers(() => (geometry.isMesh() ? extractFromVerticesAndFaces(geometry) : geometry.drawGeometry()));
  // Runs after the buffers are built and is awaited, so the caller gets a mesh whose topology is
  // complete.
  if (geometry.isMesh()) await completeTopology(geometry);
  return finishRebuild(geometry, markChanged);
}

/** Makes a geometry of an undo record; that of a sketch is drawn by whoever puts it back. */
export async function rebuildFromExtractedGeometryDataForUndoRedo(
  record: UndoRedoGeometryPackage,
  markChanged = false,
): Promise<AnyGeometry> {
  const { geometry } = await new UndoRedoGeometryPacker().unpack(record);
  return drawUnpacked(geometry, markChanged);
}

/** The same, but answers the present geometry where the record holds just that: there is nothing to build then. */
export async function rebuildUnlessPresent(
  record: UndoRedoGeometryPackage,
  present: AnyGeometry,
): Promise<AnyGeometry> {
  const { fingerprint } = record;
  // Records of sketches carry no fingerprint and are rebuilt each time. On a match the present
  // object itself is returned, neither copied nor given new bounds.
  if (fingerprint !== undefined && present.isMesh() && fingerprintOfMesh(present) === fingerprint) return present;
  const { geometry } = await new UndoRedoGeometryPacker().unpack(record);
  return drawUnpacked(geometry, false);
}

/**
 * Shared end of both undo paths. A sketch skips the buffers and edges but still gets its bounds.
 */
async function drawUnpacked(geometry: AnyGeometry, markChanged: boolean): Promise<AnyGeometry> {
  if (geometry.isMesh()) {
    await buildBuffers(() => extractFromVerticesAndFaces(geometry));
    await geometry.populateEdges();
  }
  return finishRebuild(geometry, markChanged);
}

const functions = { rebuildFromExtractedGeometryData, rebuildFromExtractedGeometryDataForUndoRedo };

declare module '../../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
