import { beforeEach, expect, test, vi } from 'vitest';
import { createLocalizationService, type LocalizationService } from './localizationService';
import { type ServiceMap, Services } from './services';
import './eventManagerService';
import './expressions/Expressions';

const files: Record<string, unknown> = {};
const collaborators = {
  siteLoader: { resolveDeploymentUrl: (address: string) => address.replace('~currentDeployment/', '') },
  codeService: { resolveFunction: (reference: string) => (scope: Record<string, unknown>) => scope[reference] },
} as unknown as Pick<ServiceMap, 'siteLoader' | 'codeService'>;

let texts: LocalizationService;
beforeEach(() => {
  const http = { getJSON: async (url: string) => files[url] };
  texts = createLocalizationService(Services.eventManagerService, Services.Expressions, http, collaborators);
});

test('falls back from locale and level to the common texts', () => {
  const places = [
    ['de-de', 'pro'],
    ['de-de', 'newbie'],
    ['en-us', 'pro'],
    ['en-us', 'newbie'],
  ] as const;
  for (const [index, [locale, level]] of places.entries()) {
    for (const known of places.slice(0, index + 1).keys())
      texts.addValue(locale, level, `key${known}`, `${locale} ${level}`);
  }
  texts.setLocalizationContext('de-de', 'pro');
  expect(['key0', '/key1', 'key2', 'key3', 'key4'].map(texts.tryResolveString)).toEqual([
    'de-de pro',
    'de-de newbie',
    'en-us pro',
    'en-us newbie',
    '',
  ]);
  expect(() => texts.setLocalizationContext('de-de', 'expert')).toThrow(
    'Invalid interface id: expert. Only these interfaces are valid: newbie, experienced, pro',
  );
  expect(texts.getInterfaceId()).toBe('pro');
});

test('texts made before the dictionary follow it, and the chosen language', () => {
  const greet = texts.createTextFactory({ stringId: 'greeting' });
  expect(greet()).toBe('');
  texts.integrateValuesTree('en-us', 'default', { greeting: 'Hello {{name}}', items: ['a', 'b'] });
  expect(greet({ name: 'Ann' })).toBe('Hello Ann');
  expect(texts.tryResolveString('items/1')).toBe('b');
  texts.addValue('de-de', 'newbie', 'greeting', 'Hallo');
  texts.setLocalizationContext('de-de', 'newbie');
  expect(greet()).toBe('Hallo');
  expect(() => texts.createTextFactory({})).toThrow('lacks of the generate id');
  expect(() => texts.integrateValuesTree('en-us', 'newbie', 5)).toThrow('root value must be an object');
});

test('fills templates once', () => {
  texts.addValue('en-us', 'newbie', 'greeting/full', 'Hello @name, {{count}}');
  expect(texts.tryResolveTemplateString('greeting/full', { name: '@name!', count: 2 })).toBe('Hello @name!, 2');
  expect(texts.tryResolveTemplateString('Hello @name', { name: 'Ann' })).toBe('Hello Ann');
});

test('loads the dictionaries that the deployment lists, and says what is wrong with the list', async () => {
  files['data/localization.json'] = {
    locales: { 'en-us': { interfaces: { newbie: { dictionaries: ['a.json'] }, pro: { files: ['b.json'] } } } },
  };
  files['a.json'] = { buttons: { yes: 'Yes' } };
  files['b.json'] = { buttons: { yes: 'Confirm' } };
  await texts.initialize();
  expect(texts.tryResolveString('buttons/yes')).toBe('Yes');
  texts.setLocalizationContext('en-us', 'pro');
  expect(texts.tryResolveString('buttons/yes')).toBe('Confirm');
  files['data/localization.json'] = {};
  await expect(texts.initialize()).rejects.toThrow('Expected locales as root node');
});

test('tells about a batch once', async () => {
  const { eventManagerService: events } = Services;
  events.activateEventPipelines();
  const heard = vi.fn();
  events.Localization.DictionariesLoaded.subscribe('test', heard);
  const end = texts.beginDataLoading();
  texts.addValuesMap('en-us', 'newbie', { a: '1' });
  texts.addValuesMap('en-us', 'newbie', { b: '2' });
  end();
  await new Promise((resolve) => events.runInFrontendPipeline(() => resolve(undefined)));
  expect(heard).toHaveBeenCalledTimes(1);
});
