/*
 * Checks the numbering of the media catalogues: built-in entries keep their places, the user's
 * follow them, and removals close the gaps in catalogues and mesh slots alike. `ImageMaps` is one
 * object shared by all the tests, so those that add media clear them again before they end.
 */
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { Mesh } from '../geometry/mesh';
import { ImageMaps } from './imageMaps';

const sizes = () => [
  ImageMaps.textureData.length,
  ImageMaps.bumpData.length,
  ImageMaps.normalData.length,
  ImageMaps.roughnessData.length,
  ImageMaps.matcapData.length,
  ImageMaps.environmentData.length,
];

test('the catalogues keep the numbers that stored materials name, whatever the user adds and clears', () => {
  expect(sizes()).toEqual([16, 16, 16, 16, 14, 6]);
  expect(ImageMaps.environmentMap).toMatchObject({ noEnv: 0, pillars: 1, forest: 5 });

  // There is no picture loader outside a page: the places are taken all the same.
  ImageMaps.addCustomTexture('mine', 'data:,', 0, 0xf2f2f2).catch(() => {});
  // Loading fails here, and without the catch the rejection would go unhandled. The entries were
  // registered before the first await, so their places can be checked at once.
  ImageMaps.addCustomTexture('yours', 'data:,', 1, 0xf2f2f2).catch(() => {});
  // Two pictures follow 16 built-in textures and 14 matcaps, so the second gets 16 + 1 and 14 + 1.
  expect([ImageMaps.textureMap.yours, ImageMaps.matcapMap.yours]).toEqual([17, 15]);
  expect(ImageMaps.getCustomData().customTextures.yours).toEqual({ id: 'yours', customIndex: 1 });
  expect(ImageMaps.textureCategories.at(-1)?.elements.map(({ id }) => id)).toEqual(['mine', 'yours']);

  ImageMaps.clearCustomData();
  expect(sizes()).toEqual([16, 16, 16, 16, 14, 6]);
  expect(ImageMaps.textureMap.mine).toBeUndefined();
  expect(ImageMaps.getCustomData()).toEqual({ customTextures: {}, customEnvironmentMaps: {} });
});

/**
 * Resolves to the error's message instead of rejecting, so a refusal can be compared as text.
 */
const add = (id: string) => ImageMaps.addCustomTexture(id, 'data:,', 0, 0xf2f2f2).catch((error) => error.message);

test('the pictures behind a removed one move up, in the catalogues and in the slots', () => {
  // Awkward keys: "7" looks like an array index, and "__proto__" would set the prototype of an
  // ordinary object instead of adding a record.
  for (const id of ['a', '7', '__proto__']) add(id);
  for (const id of ['near', 'far']) ImageMaps.reserveCustomEnvironmentMap(id, 0);
  const mesh = new Mesh();
  // Two slots of six numbers: texture, bump, normal, roughness, matcap, environment. Removing "a"
  // (texture 16, matcap 14) turns 18 into 17, 17 into 16 and matcap 16 into 15; losing "near"
  // turns environment 7 into 6. Built-in numbers stay, and 200, which names no entry, becomes 0.
  mesh.setMaterialMaps(Uint8Array.of(18, 17, 3, 200, 16, 7, 0, 0, 0, 0, 0, 5));
  ImageMaps.removeCustomTexture('a', [mesh]);
  ImageMaps.removeCustomEnvironmentMap('near', [mesh]);
  expect([...mesh.getMaterialMaps()]).toEqual([17, 16, 3, 0, 15, 6, 0, 0, 0, 0, 0, 5]);
  expect([ImageMaps.textureChangeMap, ImageMaps.matcapChangeMap]).toEqual([
    { 17: 16, 18: 17 },
    { 15: 14, 16: 15 },
  ]);
  expect(Object.values(ImageMaps.customTextures)).toEqual([
    { id: '7', customIndex: 0 },
    { id: '__proto__', customIndex: 1 },
  ]);
  expect(ImageMaps.matcapCategories.at(-1)?.elements).toMatchObject([{ elementId: 0 }, { elementId: 1 }]);
  ImageMaps.clearCustomData();
});

test('a picture for which a slot has no number is refused', async () => {
  // 16 built-in entries and 240 more fill the 256 places that one byte can number. Matcaps stop at
  // 254, because the texture catalogue is checked before anything is registered.
  for (let index = 0; index < 240; index++) add(`picture ${index}`);
  expect(await add('one more')).toContain("can't be added");
  expect(sizes()).toEqual([256, 256, 256, 256, 254, 6]);
  ImageMaps.clearCustomData();
});

test('every built-in entry has its files', () => {
  const { textureData, bumpData, normalData, roughnessData, matcapData, environmentData, gradientData } = ImageMaps;
  const urls = [textureData, bumpData, normalData, roughnessData, matcapData, gradientData]
    .flat()
    .map(({ url }) => url);
  urls.push(
    ...textureData.map(({ preview }) => preview ?? null),
    ...environmentData.map(({ url }) => url && `${url}nz.jpg`),
  );
  expect(urls.filter((url) => url && !existsSync(url.replace('~currentDeployment', 'data')))).toEqual([]);
});
