import { createHash, generateKeyPairSync, verify } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { packRelease, type ReleasePlatform } from './packRelease';

test('a package holds the program with signed hashes, and one manifest announces all platforms of a version', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'corvane-release-'));
  const installedFolder = path.join(folder, 'program');
  const outputFolder = path.join(folder, 'updates');
  mkdirSync(path.join(installedFolder, 'src'), { recursive: true });
  const program = Buffer.alloc(200_000, 'corvane ');
  writeFileSync(path.join(installedFolder, 'src/main.js'), program);
  const { privateKey, publicKey } = generateKeyPairSync('ed25519');
  const pack = (platform: ReleasePlatform, version: string) =>
    packRelease({
      installedFolder,
      platform,
      version,
      mode: 'local',
      privateKey: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
      outputFolder,
      outputUrl: 'http://updates.test',
    });

  const files = unzipSync(readFileSync(await pack('darwin', '1.2.0')));
  const read = (name: string) => files[name] ?? new Uint8Array();
  const signature = Buffer.from(strFromU8(read('release.sig')), 'base64');
  expect(verify(null, read('release.json'), publicKey, signature)).toBe(true);
  expect(Buffer.from(read('src/main.js'))).toEqual(program);
  expect(JSON.parse(strFromU8(read('release.json')))).toMatchObject({
    version: '1.2.0',
    platform: 'darwin',
    files: { 'src/main.js': createHash('sha256').update(program).digest('hex') },
  });

  const readManifest = () => JSON.parse(readFileSync(path.join(outputFolder, 'latest-local.json'), 'utf8'));
  await pack('win32', '1.2.0');
  expect(Object.keys(readManifest()).sort()).toEqual(['darwin', 'version', 'win32']);
  await pack('win32', '1.3.0');
  expect(Object.keys(readManifest()).sort()).toEqual(['version', 'win32']);
});
