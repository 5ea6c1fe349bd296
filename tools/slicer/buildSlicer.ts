import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { hashFolder } from '../build/deployment';
import { shipSlicerFiles } from '../build/thirdParty';
import { buildWorker } from '../build/workers';
import { makeCatalogue } from './catalogue';

/** Builds `dist/slicer`. Its build folder is named after what it holds, so browsers may keep those files for ever. */
export async function buildSlicer(root: string, dist: string): Promise<void> {
  const built = path.join(dist, `building-slicer-${process.pid}`);
  const folder = path.join(built, 'build');
  await rm(built, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  try {
    await Promise.all([
      buildWorker(root, folder, 'platform/slicing-engine/worker.ts', 'slicer_wasm'),
      shipSlicerFiles(root, folder),
      writeFile(path.join(folder, 'profiles.json'), JSON.stringify(makeCatalogue().catalogue)),
    ]);
    const buildName = (await hashFolder(folder)).slice(0, 12);
    await rename(folder, path.join(built, buildName));
    await rm(path.join(dist, 'slicer'), { recursive: true, force: true });
    await rename(built, path.join(dist, 'slicer'));
  } finally {
    await rm(built, { recursive: true, force: true });
  }
}
