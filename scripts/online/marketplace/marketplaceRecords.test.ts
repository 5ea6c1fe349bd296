import { expect, test } from 'vitest';
import { discardNoRemixObjects, getObjectDownloadUrl, readList, updateObjectsLicenseInfo } from './marketplaceRecords';

test('records that lack something, or hold nonsense, break nothing', () => {
  const objects = readList({ items: [{}, null, { licenses: 'x', files: 3 }, { licenses: [null, {}] }] }).items;
  updateObjectsLicenseInfo(objects);
  expect(objects.map(({ hide }) => hide)).toEqual([true, true, true]);
  expect(objects.flatMap(getObjectDownloadUrl)).toEqual([]);
  expect(readList(undefined)).toEqual({ items: [], total_count: 0 });
});

test('licences are read by name, and only files in a known format are offered', () => {
  const object = {
    licenses: [
      { type: 'remix', value: true },
      { type: 'commercial-use', value: false },
    ],
    files: {
      total_count: 3,
      items: [
        { filename: 'a.b.STL', download_url: 'http://x/a.Stl' },
        { filename: 'c.stl', download_url: 'http://x/c.zip' },
        { filename: 'd.obj', download_url: 'http://x/d.stl' },
      ],
    },
  };
  updateObjectsLicenseInfo([object]);
  expect(object).toMatchObject({ userLicense: { Remix: true, CommercialUse: false }, hide: false });
  expect(getObjectDownloadUrl(object)).toEqual([{ name: 'a.b.STL', downloadUrl: 'http://x/a.Stl' }]);
});

test('only answers with a list of objects lose those that may not be changed', () => {
  const free = { licenses: [{ type: 'remix', value: true }] };
  const answer = { objects: { items: [free, { licenses: [{ type: 'remix', value: 'true' }] }, {}] } };
  expect(discardNoRemixObjects(answer)).toEqual({ objects: { items: [free] } });
  expect(discardNoRemixObjects({ items: [{}] })).toEqual({ items: [{}] });
});
