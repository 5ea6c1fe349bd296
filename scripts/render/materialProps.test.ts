/*
 * Checks that rebuilding the settings from a changed scene material keeps the user's own choices
 * and refreshes the values that merely repeated the old material.
 */
import { expect, test } from 'vitest';
import { PhongMaterial } from '../../kernel/materials/meshMaterials';
import { buildMaterialProps } from './materialProps';

const GREY = { r: 0.5, g: 0.5, b: 0.5 };
const BLUE = { r: 0, g: 0, b: 1 };

test('what was chosen for a render stays, and the rest follows the scene', () => {
  const before = buildMaterialProps(new PhongMaterial({ color: 0x808080 }), undefined, 'ball');
  const chosen = { ...before, type: 'glossy', emission_enable: true, emission_color: GREY } as const;
  const painted = new PhongMaterial({ color: 0x0000ff, opacity: 0.5 });
  expect(buildMaterialProps(painted, chosen, 'ball')).toMatchObject({
    type: 'glossy',
    color: BLUE,
    transparency: 0.5,
    emission_enable: true,
    emission_color: GREY,
  });
  // GREY differs from the color in the stored defaults, so it counts as chosen and beats the blue
  // of the new material.
  expect(buildMaterialProps(painted, { ...before, color: GREY }, 'ball').color).toEqual(GREY);
});
