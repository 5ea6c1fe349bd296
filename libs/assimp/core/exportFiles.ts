import { zipSync } from 'fflate';
import type { assimpExportEntry, FileMap } from '../contracts';
import { Companions } from './companions';
import type { Model } from './model';
import { readGltf } from './readers/readGltf';
import { makeUniqueNames } from './uniqueNames';
import { writeCollada } from './writers/writeCollada';
import { writeFbx } from './writers/writeFbx';
import { writeGlb, writeGltf } from './writers/writeGltf';
import { writeObj } from './writers/writeObj';
import { writePly } from './writers/writePly';
import { writeBinaryStl, writeTextStl } from './writers/writeStl';
import { writeX3d } from './writers/writeX3d';

type Write = (model: Model, baseName: string) => FileMap;

const WRITERS: Record<string, Write | undefined> = {
  collada: writeCollada,
  obj: (model, name) => writeObj(model, name, true),
  objnomtl: (model, name) => writeObj(model, name, false),
  stl: (model, name) => ({ [`${name}.stl`]: writeTextStl(model, name) }),
  stlb: (model, name) => ({ [`${name}.stl`]: writeBinaryStl(model) }),
  ply: writePly,
  gltf2: (model, name) => ({ [`${name}.gltf`]: writeGltf(model) }),
  glb2: (model, name) => ({ [`${name}.glb`]: writeGlb(model) }),
  x3d: writeX3d,
  fbx: writeFbx,
};

/** One file stays as it is; several become an archive, so that they arrive together. */
function pack(files: FileMap, baseName: string): FileMap {
  return Object.keys(files).length > 1
    ? { [`${baseName}.zip`]: zipSync(files, { level: 6 }) as FileMap[string] }
    : files;
}

export function exportFiles(entries: readonly assimpExportEntry[], baseName: string): FileMap {
  // File systems that ignore case must not let one file overwrite another.
  const makeName = makeUniqueNames(2, (name) => name.toLowerCase());
  const files: FileMap = {};
  for (const { arrayBuffer, format, filename } of entries) {
    const write = WRITERS[format];
    if (!write) throw new Error(`Files of the format "${format}" cannot be written.`);
    const model = readGltf(new Uint8Array(arrayBuffer), new Companions({}, ''), filename, 'stored');
    Object.assign(files, write(model, makeName(filename)));
  }
  return pack(files, baseName);
}
