// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { isSame, SubProfiles } from '../profileEditor/subProfiles';
import { builtInMaterialProfiles } from './builtInProfiles';
import { layerOf, type PrinterProfileData, SubProfileDataType } from './profileData';
import { assertPrinterProfile } from './profileForms';
import { ProfileInstance } from './profileInstance';
import { SettingsContainerEditor } from './settingsContainerEditor';
import { UserProfilesStorage } from './userProfilesStorage';

/**
 * Has no lists of its own for quality and material, so the built-in ones apply. The variance
 * "fixed" locks `speed_print` but gives no value for it, which leaves the printer's 45.
 */
const PRINTER: PrinterProfileData = {
  name: 'Trial',
  defaultValues: layerOf({ retraction_amount: 1, speed_print: 45 }),
  variance: [
    { id: 'free', name: 'Free', isDefault: true, ...layerOf({}) },
    {
      id: 'fixed',
      name: 'Fixed',
      isDefault: false,
      values: {},
      min: { speed_print: null },
      max: {},
      locked: { speed_print: true },
    },
  ],
};

/**
 * Each call reads the stored state anew, like a restart or a second window.
 */
const openWindow = () => new ProfileInstance(PRINTER, new UserProfilesStorage());
const namesIn = ({ userProfiles }: ProfileInstance) => userProfiles.map(({ name, implicit }) => (implicit ? '' : name));

beforeEach(() => localStorage.clear());

test('a lock keeps the user’s value out, now and at the next start, and a null bound holds', () => {
  const profile = openWindow();
  profile.setValue('speed_print', 90);
  profile.setProfile('7lipQBXGYD', SubProfileDataType.Material);
  profile.setProfile('fixed', SubProfileDataType.Variance);
  // The second instance has only the storage to go by, so it shows that the choices and the lock
  // outlast a start.
  for (const { values, min, locked, applicable, overriddenValues } of [profile, openWindow()]) {
    // `speed_wall` is half of `speed_print`: the locked 45 gives 22.5, and not the 45 that the
    // user's 90 would give. Nylon's retraction of 8 beats the printer's 1.
    expect([values['speed_wall'], values['retraction_amount'], min['speed_print']]).toEqual([22.5, 8, null]);
    expect([locked, applicable, overriddenValues].map((flags) => flags['speed_print'])).toEqual([true, false, false]);
  }
  profile.setProfile('free', SubProfileDataType.Variance);
  // The 90 was kept all along and counts again, so the wall speed is 45; the lower bound is back
  // at the definition's 0.1.
  expect([profile.values['speed_wall'], profile.min['speed_print']]).toEqual([45, 0.1]);
});

test('deleting goes on with the neighbour, and the last profile keeps its values without a name', () => {
  const profile = openWindow();
  // The first name goes to the unnamed profile; B and C are copies, each made from the one before.
  for (const name of ['A', 'B', 'C']) profile.addUserProfile(name);
  // Only C gets this height, as it is the current profile, so the 0.3 at the end proves that C is
  // the one that remained.
  profile.setValue('layer_height', 0.3);
  profile.setUserProfile(profile.userProfiles[0].id);
  profile.deleteUserProfile();
  expect([profile.userProfile.name, namesIn(openWindow())]).toEqual(['B', ['B', 'C']]);
  profile.deleteUserProfile();
  profile.deleteUserProfile();
  expect([namesIn(openWindow()), openWindow().values['layer_height']]).toEqual([[''], 0.3]);
});

test('windows keep each other’s values and profiles, from the very first change', () => {
  const [one, other] = [openWindow(), openWindow()];
  one.setValue('layer_height', 0.3);
  other.setValue('speed_print', 70);
  one.addUserProfile('A');
  one.addUserProfile('B');
  // This window still works on the first profile, which has been named A in the meantime, so the
  // thickness lands there and not in B.
  other.setValue('wall_thickness', 2);
  expect(openWindow().userProfiles).toMatchObject([
    { name: 'A', values: { layer_height: 0.3, speed_print: 70, wall_thickness: 2 } },
    { name: 'B' },
  ]);
});

// Cut-off JSON, an empty list and an entry without a map of values: the text is kept under a
// second key, and an unnamed profile takes over.
test.each(['{"', '[]', '[{"id":"a","name":"b","values":null}]'])('unreadable profiles are put aside: %s', (text) => {
  localStorage.setItem('Slicer3.UserProfiles', text);
  expect([namesIn(openWindow()), localStorage.getItem('Slicer3.UserProfiles.broken')]).toEqual([[''], text]);
});

test('a sub-profile follows the printer’s own layer until it has a value or a bound of its own', () => {
  const printer = new SettingsContainerEditor(layerOf({}));
  const list = builtInMaterialProfiles();
  const table = new SubProfiles(list, printer, () => {});
  const [pla, abs] = table.columns;
  abs.setValue('layer_height', 0.4);
  abs.setMin('layer_height', null);
  // Set after the columns were opened, so these changes reach them through `children`.
  printer.setValue('layer_height', 0.25);
  printer.setMin('layer_height', 0.1);
  printer.lock('layer_height');
  const stateOf = (column: SettingsContainerEditor) =>
    [column.values, column.min, column.overriddenValues, column.applicable, column.locked].map(
      (map) => map['layer_height'],
    );
  // The printer's lock disables the setting in both columns, yet `locked` stays false, as it tells
  // of the column's own layer only.
  expect([pla, abs].map(stateOf)).toEqual([
    [0.25, 0.1, false, false, false],
    [0.4, null, true, false, false],
  ]);
  abs.deleteValue('layer_height');
  abs.deleteMin('layer_height');
  // Deleting removes the keys themselves; a leftover undefined or null would make the lists
  // differ.
  expect(isSame(list, builtInMaterialProfiles())).toBe(true);

  table.delete(pla);
  table.move(abs, 1);
  // PLA was first and the default, so ABS inherits that; the move then puts it behind PETG.
  expect(list.slice(0, 2)).toMatchObject([{ name: 'PETG' }, { name: 'ABS', isDefault: true }]);
  expect(printer.children.has(pla)).toBe(false);
});

// In turn: an empty array, a layer without bounds and locks, no variance list, and a bound that is
// text.
test.each([
  [[]],
  [{ ...PRINTER, defaultValues: { values: {} } }],
  [{ ...PRINTER, variance: undefined }],
  [{ ...PRINTER, quality: [{ id: 'a', name: 'b', ...layerOf({}), min: { speed_print: 'slow' } }] }],
])('a file of another form is no printer profile: %#', (content) => {
  expect(() => assertPrinterProfile(content)).toThrow();
});
