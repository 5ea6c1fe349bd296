import { expect, test } from 'vitest';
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
  ImageMaps.addCustomTexture('yours', 'data:,', 1, 0xf2f2f2).catch(() => {});
  expect([ImageMaps.textureMap.yours, ImageMaps.matcapMap.yours]).toEqual([17, 15]);
  expect(ImageMaps.getCustomData().customTextures.yours).toEqual({ id: 'yours', customIndex: 1 });
  expect(ImageMaps.textureCategories.at(-1)?.elements.map(({ id }) => id)).toEqual(['mine', 'yours']);

  ImageMaps.clearCustomData();
  expect(sizes()).toEqual([16, 16, 16, 16, 14, 6]);
  expect(ImageMaps.textureMap.mine).toBeUndefined();
  expect(ImageMaps.getCustomData()).toEqual({ customTextures: {}, customEnvironmentMaps: {} });
});
