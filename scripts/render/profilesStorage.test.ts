/*
 * Runs ProfilesStorage against a faked cloud storage, mainly where calls overtake the storage's
 * answers or names collide. Saving and deleting return before the storage has answered, so the
 * tests poll the user's notices, the mocks or the list before they check the outcome. The fakes
 * hand back the content they were given, which lets list and load show what was really sent.
 */
import { expect, test, vi } from 'vitest';
import { fakeEditor, fakeService, user } from '../../tests/fakes/editorFakes';
import type { NamedItemRecord } from '../storage/contentStorage';
import { ProfilesStorage } from './profilesStorage';

// The first add is refused, so the second save finds no 'Studio' and adds it again. The third and
// fourth wait for that answer and then become updates, one of them the renaming to 'Hall': two
// adds and two updates.
test('a profile whose first save failed is saved by the next, and only once however often that is asked for', async () => {
  fakeEditor();
  const add = vi.fn(async ({ content }) => ({ id: '1', key: '1', name: '', scopeId: '', content }) as NamedItemRecord);
  const update = vi.fn(async () => ({}) as NamedItemRecord);
  fakeService('cloudStorageService', {
    addToolOrComponentNamedItem: add.mockRejectedValueOnce(new Error('offline')),
    updateToolOrComponentNamedItemContent: update,
  });
  const profiles = new ProfilesStorage();
  profiles.store('lights', '', 'Studio', { sun: 1 });
  await expect.poll(() => user.notices).toEqual(['render/profiles/notSaved Studio']);
  profiles.store('lights', 'Studio', 'Studio', { sun: 2 });
  profiles.store('lights', 'Studio', 'Hall', { sun: 3 });
  profiles.store('lights', 'Hall', 'Hall', { sun: 4 });
  await expect.poll(() => update).toHaveBeenCalledTimes(2);
  expect([add.mock.calls.length, profiles.list('lights')]).toEqual([2, ['Hall']]);
  expect(profiles.load('lights', 'Hall')).toMatchObject({ sun: 4 });
});

test('a profile that is deleted while its saves wait for an answer does not come back', async () => {
  fakeEditor();
  // Counts the profiles that were added and gives them their ids.
  let stored = 0;
  const deleted = vi.fn(async () => {});
  fakeService('cloudStorageService', {
    addToolOrComponentNamedItem: async ({ content }) =>
      ({ id: String(++stored), key: '1', name: '', scopeId: '', content }) as NamedItemRecord,
    updateToolOrComponentNamedItemContent: async () => ({}) as NamedItemRecord,
    deleteToolOrComponentNamedItemById: deleted,
  });
  const profiles = new ProfilesStorage();
  profiles.store('lights', '', 'Studio', { sun: 1 });
  profiles.store('lights', 'Studio', 'Studio', { sun: 2 });
  // Asked for while the add is still unanswered. The removal queues behind the second save; done
  // at once, it would find nothing to delete, and the add would then put the profile into the
  // list.
  profiles.remove('lights', 'Studio');
  await expect.poll(() => user.notices).toContain('render/profiles/deleted Studio');
  expect([profiles.list('lights'), stored, deleted.mock.calls.length]).toEqual([[], 1, 1]);
});

test('two profiles never share a name, whether saved, renamed or found in the storage', async () => {
  fakeEditor();
  const item = (content: object) =>
    ({ id: JSON.stringify(content), key: '1', name: '', scopeId: '', content }) as NamedItemRecord;
  // Two stored profiles of the same name, of which init has to rename the second to 'Noon (1)'.
  const kept = [60, 70].map((altitude) => item({ group_id: 'world', name: 'Noon', altitude }));
  fakeService('cloudStorageService', {
    getToolOrComponentNamedItemsList: async () => kept,
    addToolOrComponentNamedItem: async ({ content }) => item(content),
    updateToolOrComponentNamedItemContent: async () => ({}) as NamedItemRecord,
  });
  const profiles = new ProfilesStorage();
  await profiles.init();
  // The second is asked for before the storage has answered the first.
  const added = [10, 20].map((altitude) => profiles.store('world', '', 'Noon', { altitude }));
  await expect.poll(() => profiles.list('world')).toHaveLength(4);
  // 'Noon' and 'Noon (1)' are gone by now. The first new one takes 2 and, though not in the list
  // yet, already blocks that name for the second.
  expect(added).toEqual(['Noon (2)', 'Noon (3)']);
  const renamed = added.map((name) => profiles.store('world', name, 'Dusk', { altitude: 5 }));
  expect(renamed).toEqual(['Dusk', 'Dusk (1)']);
  // A profile's own name does not count as taken, so saving it again adds no number.
  expect(profiles.store('world', 'Noon', 'Noon', { altitude: 50 })).toBe('Noon');
  // Names need to differ within a group only.
  expect(profiles.store('lights', '', 'Noon', {})).toBe('Noon');
  // The label for no profile is reserved in whatever group, even where the group has no such
  // profile.
  expect(profiles.store('lights', '', 'render/profiles/none', {})).toBe('render/profiles/none (1)');
  // Updates replace the content in place, so renamed profiles keep their position in the list.
  expect(profiles.list('world').map((name) => [name, profiles.load('world', name)['altitude']])).toEqual([
    ['Noon', 50],
    ['Noon (1)', 70],
    ['Dusk', 5],
    ['Dusk (1)', 5],
  ]);
});
