import { readFileSync } from 'node:fs';
import { totalmem } from 'node:os';
import path from 'node:path';
import { findTexelTriangles } from './core/atlas';
import { findCreases } from './core/creases';
import { filterRows, startFilter } from './core/denoise';
import { exposeFilm } from './core/exposure';
import { prepareEnvironment } from './core/mapLight';
import { buildTree } from './core/tree';
import { countFaces, gatherTriangles } from './core/triangles';
import { readExr, readPng } from './files/pictures';
import { type PlyMesh, readPly } from './files/ply';
import type { MapLightDescription, Placement } from './texts/sceneDescription';

const BYTES_PER_TRIANGLE = 260;

function load<Content>(file: string, read: (bytes: Uint8Array) => Content): Content {
  try {
    return read(readFileSync(file));
  } catch (error) {
    const isMissing = error instanceof Error && 'code' in error && error.code === 'ENOENT';
    const reason = isMissing ? 'it is missing' : error instanceof Error ? error.message : error;
    throw new Error(`The file "${path.basename(file)}" could not be read: ${reason}`);
  }
}

function loadGeometry(objects: readonly Placement[]) {
  const files = new Map<string, PlyMesh>();
  const meshes = objects.map(({ file, matrix }) => {
    const mesh = files.get(file) ?? load(file, readPly);
    files.set(file, mesh);
    return { mesh, matrix };
  });
  // The system grants more memory than it has, and ends the whole program once it is used.
  if (countFaces(meshes) * BYTES_PER_TRIANGLE > totalmem() / 2) {
    throw new Error(`The scene is too large for the memory: it has ${countFaces(meshes)} triangles.`);
  }
  const triangles = gatherTriangles(meshes);
  return { triangles, tree: buildTree(triangles) };
}

/** What the threads do. Arguments and results are copied between them, but for their shared arrays. */
export const JOBS = {
  loadGeometry,
  loadTexture: (file: string) => load(file, readPng),
  loadEnvironment: (file: string, light: MapLightDescription) => prepareEnvironment(load(file, readExr), light),
  findCreases,
  findTexelTriangles,
  exposeFilm,
  startFilter,
  filterRows,
};

export type Jobs = typeof JOBS;
