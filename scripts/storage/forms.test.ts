import { expect, test, vi } from 'vitest';
import { SavingSchedule } from './activity/savingSchedule';
import { deserializeObjectPackage, serializeGeometryPackage } from './cloud/geometryPackageText';
import { OBJECTS_PACKAGE_ON_WIRE, PROJECT_ON_WIRE, packMetadata, unpackMetadata } from './cloud/wireMetadata';
import type { ContentMetadata } from './storedContent';

test('geometry as text keeps four decimals, further fields and the kind of the object', () => {
  const { geometryFileContent: text } = serializeGeometryPackage({
    vertices: [0.12345, -1.5, 25.4],
    faces: [0, 1, 2, -1],
    note: 'a; b',
    edgesCount: 12,
  });
  expect(text).toMatch('$Vertices=ya,-bko,5fzk;');
  const read = deserializeObjectPackage(text);
  expect(Array.from(read['vertices'] as Float32Array, (value) => Math.round(value * 1e4))).toEqual([
    1234, -15000, 254000,
  ]);
  expect(read).toMatchObject({ edgesCount: 12, packerName: '0', geometryType: 1, extensions: { note: 'a; b' } });
  const profile = serializeGeometryPackage({ isProfile: true }).geometryFileContent;
  expect([profile.includes('$GeometryType=2;'), profile.includes('$Faces')]).toEqual([true, false]);
});

test('metadata survives the way over the wire; previews stay behind', () => {
  const matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 0, 0.1, 1];
  const cube = { uuid: 'cube', name: 'Cube', matrix, visible: true, locked: false, timestamp: 7 };
  const project: ContentMetadata = {
    name: 'Box',
    key: '1',
    imageUrl: 'data:image/png;base64,AA==',
    gridSettings: { size: 700, step: 50 },
    materialSettings: { customTextures: { wood: { id: 'wood' } } },
    objects: { cube },
    guides: { a: 1 },
  };
  const { imageUrl, ...kept } = project;
  expect(unpackMetadata(packMetadata(project, PROJECT_ON_WIRE), PROJECT_ON_WIRE)).toMatchObject(kept);
  expect(JSON.stringify(packMetadata(project, PROJECT_ON_WIRE))).not.toContain('image/png');
  const asPackage = packMetadata({ ...project, objects: {} }, OBJECTS_PACKAGE_ON_WIRE);
  expect(asPackage).toMatchObject({
    gridSettings: { size: 700 },
    objects: [{ isPlaceholder: true }],
    extensions: { materialSettings: project.materialSettings },
  });
  expect(unpackMetadata(asPackage, OBJECTS_PACKAGE_ON_WIRE).objects).toEqual({});
});

test('auto-save comes its time after the first unsaved change, and again after a failure', () => {
  vi.useFakeTimers();
  const save = vi.fn(async () => {});
  const schedule = new SavingSchedule({
    countChanges: () => ({ pendingChangesCount: 0, unsavedChangesCount: 1 }),
    save,
  });
  schedule.configure({ enabled: true, minutes: 10 });
  schedule.changeMade();
  vi.advanceTimersByTime(9 * 60_000);
  schedule.changeMade();
  expect(save).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(save).toHaveBeenCalledTimes(1);
  schedule.saveBegan();
  schedule.saveFailed();
  vi.advanceTimersByTime(10 * 60_000);
  expect(save).toHaveBeenCalledTimes(2);
  schedule.configure({ enabled: false });
  expect(schedule.getLevel().nextAutoSaveTime).toBeNull();
  vi.useRealTimers();
});
