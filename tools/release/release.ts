import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { BUILD_CONFIGURATION } from '../../src/configuration';
import { UPDATE_SITE_URL } from '../../src/requests/outsideServices';
import { packRelease } from './packRelease';

const USAGE = 'tsx tools/release/release.ts --folder <program> --platform win32|darwin --key <PEM file> --out <folder>';

const { values } = parseArgs({
  options: {
    folder: { type: 'string' },
    platform: { type: 'string' },
    key: { type: 'string' },
    out: { type: 'string' },
  },
});
const { folder, platform, key, out } = values;
if (!folder || !key || !out || (platform !== 'win32' && platform !== 'darwin')) throw new Error(`Usage: ${USAGE}`);

const { version } = JSON.parse(await readFile(path.join(folder, 'package.json'), 'utf8'));
const target = await packRelease({
  applicationFolder: folder,
  platform,
  version,
  mode: BUILD_CONFIGURATION.mode,
  privateKey: await readFile(key, 'utf8'),
  outputFolder: out,
  outputUrl: `${UPDATE_SITE_URL}/downloads/updates`,
});
console.log(`Packed ${target}`);
