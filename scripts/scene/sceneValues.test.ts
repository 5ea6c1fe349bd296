import { expect, test, vi } from 'vitest';
import { Services } from '../core/services';
import './look/colorsFactory';
import './objects/objectAttributesService';
import './objects/objectInitializationService';

test('colours are handed out in turn, without the last, and adjusted on demand', () => {
  const colors = Services.colorsFactory;
  expect(colors.getNextFeaturedColor({ saturation: 0.7, value: 0.7 })).toBe('#3578b2');
  for (let count = 2; count < 148; count++) colors.getNextFeaturedColor();
  expect(colors.getNextFeaturedColor()).toBe('F0F8FF');
});

test('colours survive the way through hue, saturation and value', () => {
  const { rgb_to_hsv, hsv_to_hex, hsv_to_rgb, parseHexStrict, parseHexToRGBColor } = Services.colorsFactory;
  for (const [r, g, b] of [
    [255, 0, 0],
    [0, 0, 255],
    [0, 255, 0],
    [255, 255, 0],
  ]) {
    const hsv = rgb_to_hsv({ r, g, b });
    expect(hsv && hsv_to_rgb(hsv)).toEqual({ r, g, b });
  }
  expect(hsv_to_hex({ h: 0, s: 0, v: 0.5 })).toBe('#7f7f7f');
  expect(['0xff8800', '#ff8800', '0x#ff8800'].map((text) => parseHexToRGBColor(text).getHex())).toEqual(
    Array(3).fill(0xff8800),
  );
  expect(parseHexStrict('12zz')).toBe(18);
  expect(() => parseHexStrict('zz')).toThrow('Unable to parse literal zz using radix 16');
});

test('version numbers grow, also when the clock is set back', () => {
  const clock = vi.spyOn(Date, 'now').mockReturnValue(5000);
  const { getNewVersionId } = Services.objectAttributesService;
  const numbers = [getNewVersionId(), getNewVersionId()];
  clock.mockReturnValue(4000);
  numbers.push(getNewVersionId());
  clock.mockReturnValue(5001);
  numbers.push(getNewVersionId());
  clock.mockRestore();
  expect(numbers).toEqual([5_000_000, 5_000_001, 5_000_002, 5_001_000]);
});

test('copies are counted by the name they come from', () => {
  const names = Services.objectInitializationService;
  expect([names.getObjectNameByType({ type: 'mesh' }), names.getObjectNameByType({ type: 'mesh' })]).toEqual([
    'mesh_1',
    'mesh_2',
  ]);
  const copy = (name: string) => names.generateObjectNameByType('copy', name);
  expect([copy('Cube'), copy('Cube (1)'), copy('mesh'), copy('Box')]).toEqual([
    'Cube (1)',
    'Cube (2)',
    'mesh (3)',
    'Box (1)',
  ]);
  names.resetCounters();
  expect([names.generateObjectNameByType('mesh'), copy('Cube')]).toEqual(['mesh_1', 'Cube (1)']);
});

test('the last name that was given back is given again', () => {
  const names = Services.objectInitializationService;
  names.resetCounters();
  const [first, second] = ['mesh', 'mesh'].map((type) => names.generateObjectNameByType(type));
  names.giveNameBack(first);
  names.giveNameBack(second);
  names.giveNameBack('My lid');
  expect(names.generateObjectNameByType('mesh')).toBe('mesh_2');
  names.giveNameBack('mesh_2');
  names.keepName('mesh_2');
  expect(names.generateObjectNameByType('mesh')).toBe('mesh_3');
});
