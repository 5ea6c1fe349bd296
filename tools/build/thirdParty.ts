import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Plugin } from 'vite';
import { FONTS_FOLDER } from '../../kernel/drawing/builtInFonts';
import { FONT_PACKAGES } from '../fonts/typefaces';

interface ShippedFiles {
  package: string;
  /** Within the package, its licence among them. None where a generator in `tools/` makes our files from it. */
  files: readonly string[];
  /** The folder in the editor's deployment. */
  place?: string;
  /** The folder in the slicer's build. */
  placeInSlicer?: string;
  licence: string;
  /** Where its source is published, for licences that ask for that. */
  source?: string;
}

/** Other people's files that ship unchanged, so that whoever wants to can replace them by another build. */
const SHIPPED_FILES: readonly ShippedFiles[] = [
  {
    package: 'assimpjs',
    files: ['dist/assimpjs.js', 'dist/assimpjs.wasm', 'dist/license.assimp.txt', 'dist/license.assimpjs.txt'],
    place: 'libs/assimp',
    placeInSlicer: 'assets/assimp',
    licence: 'MIT AND BSD-3-Clause',
  },
  { package: '@pmndrs/assets', files: [], place: '', licence: 'CC0-1.0' },
  {
    package: 'cura-wasm',
    files: ['src/CuraEngine.js', 'LICENSE'],
    placeInSlicer: '.',
    licence: 'MIT AND LGPL-3.0-or-later AND AGPL-3.0-or-later',
    source: 'https://github.com/Cloud-CNC/cura-wasm',
  },
  {
    package: 'cura-wasm-definitions',
    files: ['LICENSE'],
    placeInSlicer: '.',
    licence: 'MIT AND LGPL-3.0-or-later',
    source: 'https://github.com/Cloud-CNC/cura-wasm-definitions',
  },
  { package: 'manifold-3d', files: ['manifold.wasm', 'LICENSE'], place: 'libs/carve', licence: 'Apache-2.0' },
  {
    package: 'occt-import-js',
    files: [
      'dist/occt-import-js.js',
      'dist/occt-import-js.wasm',
      'dist/license.occt-import-js.txt',
      'dist/license.occt.txt',
    ],
    place: 'libs/assimp',
    placeInSlicer: 'assets/assimp',
    licence: 'LGPL-2.1',
  },
  { package: 'watlas', files: ['dist/watlas.wasm', 'LICENSE'], place: 'libs/xatlas', licence: 'MIT' },
  { package: 'esm-potrace-wasm', files: ['dist/index.js', 'LICENSE'], place: 'libs/potrace', licence: 'GPL-2.0' },
  { package: '@pmndrs/assets', files: [], place: 'img', licence: 'CC0-1.0' },
  ...FONT_PACKAGES.map((name) => ({ package: name, files: ['LICENSE'], place: FONTS_FOLDER, licence: 'OFL-1.1' })),
];

const NOTICES_FILE = 'third-party-notices.txt';

const isLicenceFile = (file: string) => /^(licen[cs]e|copying|notice|ofl)/i.test(path.basename(file));

interface LockedPackage {
  version?: string;
  license?: string;
  dependencies?: Record<string, string>;
  optionalDependencies?: Record<string, string>;
}

/** By their places: "" is the program, "node_modules/a/node_modules/b" what only "a" uses. */
type LockedPackages = Record<string, LockedPackage>;

const sourceLine = ({ source }: ShippedFiles) => (source ? [`Source: ${source}`] : []);

async function copyFiles(root: string, folder: string, shipped: ShippedFiles, place?: string): Promise<void> {
  if (place === undefined) return;
  await mkdir(path.join(folder, place), { recursive: true });
  for (const line of sourceLine(shipped)) {
    await writeFile(path.join(folder, place, `source.${path.basename(shipped.package)}.txt`), `${line}\n`);
  }
  for (const file of shipped.files) {
    const name = path.basename(file);
    // Two packages in one place would overwrite each other's "LICENSE".
    const isPlainLicence = isLicenceFile(file) && /^\w+(\.md|\.txt)?$/.test(name);
    const target = isPlainLicence ? `license.${path.basename(shipped.package)}.txt` : name;
    await copyFile(path.join(root, 'node_modules', shipped.package, file), path.join(folder, place, target));
  }
}

async function writeNotice(home: string, name: string, { version, license }: LockedPackage): Promise<string> {
  const shipped = SHIPPED_FILES.filter((entry) => entry.package === name);
  const files = new Set([...(await readdir(home)), ...shipped.flatMap((entry) => entry.files)].filter(isLicenceFile));
  if (files.size === 0) throw new Error(`${name} ships without a licence text: add one, or leave the package out.`);
  const texts = await Promise.all([...files].map((file) => readFile(path.join(home, file), 'utf8')));
  const heading = `${name} ${version} (${shipped[0]?.licence ?? license ?? 'see below'})`;
  return [
    `${heading}\n${'='.repeat(heading.length)}`,
    ...shipped.flatMap(sourceLine),
    ...texts.map((text) => text.trim()),
  ].join('\n\n');
}

/** The nearest package of that name, looking upwards as Node.js does. */
function locatePackage(packages: LockedPackages, name: string, place: string): string | undefined {
  const home = path.posix.join(place, 'node_modules', name);
  if (home in packages) return home;
  if (!place) return undefined;
  return locatePackage(packages, name, place.slice(0, Math.max(0, place.lastIndexOf('/node_modules/'))));
}

/** Where everything lies that is bundled, run or copied. Shipped files need nothing of what their packages ask for. */
function locateShippedPackages(packages: LockedPackages): Set<string> {
  const unchanged = new Set(SHIPPED_FILES.map((entry) => `node_modules/${entry.package}`));
  const found = new Set(['', ...unchanged]);
  // A set that grows in a loop over it hands out the new places too.
  for (const place of found) {
    if (unchanged.has(place)) continue;
    const { dependencies, optionalDependencies } = packages[place] ?? {};
    for (const name of Object.keys({ ...dependencies, ...optionalDependencies })) {
      const home = locatePackage(packages, name, place);
      if (home) found.add(home);
    }
  }
  return found;
}

/** Of everything that ships, and of what our fonts, icons and pictures are made from. */
async function gatherNotices(root: string): Promise<string> {
  const lock = await readFile(path.join(root, 'package-lock.json'), 'utf8');
  const { packages }: { packages: LockedPackages } = JSON.parse(lock);
  const shipped = locateShippedPackages(packages);
  const notices = Object.entries(packages).flatMap(([place, locked]) => {
    const name = place.split('node_modules/').at(-1);
    const home = path.join(root, place);
    return name && shipped.has(place) && existsSync(home) ? [writeNotice(home, name, locked)] : [];
  });
  return `${['Corvane contains the work of others.', ...(await Promise.all(notices))].join('\n\n\n')}\n`;
}

export async function shipThirdPartyFiles(root: string, folder: string): Promise<void> {
  await Promise.all(SHIPPED_FILES.map((shipped) => copyFiles(root, folder, shipped, shipped.place)));
  await writeFile(path.join(folder, NOTICES_FILE), await gatherNotices(root));
}

export async function shipSlicerFiles(root: string, folder: string): Promise<void> {
  await Promise.all(SHIPPED_FILES.map((shipped) => copyFiles(root, folder, shipped, shipped.placeInSlicer)));
}

/** Stops the build when code under a licence of the GPL family would become part of one of our scripts. */
export function keepCopyleftApart(): Plugin {
  const apart = SHIPPED_FILES.filter(({ licence }) => licence.includes('GPL'));
  return {
    name: 'corvane-copyleft',
    moduleParsed({ id }) {
      const found = apart.find((entry) => id.replaceAll('\\', '/').includes(`/node_modules/${entry.package}/`));
      if (found) this.error(`${found.package} (${found.licence}) is never bundled: load its shipped file.`);
    },
  };
}
