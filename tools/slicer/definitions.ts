/*
 * Turns the published Python-based definitions into one flat table of expression texts, keyed by
 * setting id. The two published files are walked first, then the slicer's own settings are laid
 * over them, then the changes, and last the marks for settings without effect. Each step builds on
 * the table left by the one before, so their order matters. The finished table is read once for
 * its errors only, and the texts themselves are returned.
 */
import path from 'node:path';
import {
  type DefinitionTexts,
  readDefinitions,
  SETTING_TYPES,
  type SettingDefinition,
  type SettingType,
} from '../../slicer/settings/definitionTables';
import { CHANGED_SETTINGS, NO_EFFECT, NO_EFFECT_NOTE, OWN_SETTINGS } from './ownSettings';
import { ENGINE_SOURCES, type PublishedSetting, readPublished, toLiteral, translate } from './published';

/**
 * These two published type names have no counterpart of the same name. An '[int]' list is kept as
 * a text, which is why its default ends up as quoted JSON.
 */
const TYPE_FOR: Record<string, SettingType | undefined> = { optional_extruder: 'extruder', '[int]': 'str' };

function typeOf(id: string, published: string): SettingType {
  const type = TYPE_FOR[published] ?? SETTING_TYPES.find((known) => known === published);
  if (!type) throw new Error(`The setting ${id} has the unknown type "${published}".`);
  return type;
}

function translateSetting(id: string, setting: PublishedSetting, parent?: string): SettingDefinition<string> {
  const { label, description, unit, options, children, default_value, value, enabled } = setting;
  const type = typeOf(id, setting.type);
  const bound = (python: unknown) => (python === undefined ? undefined : `bound(${translate(python)})`);
  // An extruder default is published as a text: '0' must become the number 0, or the expression
  // would be a quoted string.
  const constant = toLiteral(type === 'extruder' ? Number(default_value) : default_value);
  return {
    label,
    description,
    type,
    unit,
    options: type === 'enum' ? Object.entries(options ?? {}).map(([id, value]) => ({ id, value })) : undefined,
    children: children && Object.keys(children),
    parent,
    value: value === undefined ? constant : translate(value),
    min: unit === '°C' ? '0' : bound(setting.minimum_value),
    max: bound(setting.maximum_value),
    enabled: enabled === undefined ? undefined : translate(enabled),
  };
}

function translatePublished(): DefinitionTexts {
  const texts: DefinitionTexts = {};
  const gather = (settings: Record<string, PublishedSetting> = {}, parent?: string) => {
    for (const [id, setting] of Object.entries(settings)) {
      const isCategory = setting.type === 'category';
      // The first definition of an id wins. As fdmprinter is read before fdmextruder, a setting
      // found in both keeps the printer's version.
      if (!isCategory) texts[id] ??= translateSetting(id, setting, parent);
      // A category is no setting, so what stands directly below it gets no parent.
      gather(setting.children, isCategory ? undefined : id);
    }
  };
  const folder = path.join(ENGINE_SOURCES, 'definitions');
  for (const file of ['fdmprinter', 'fdmextruder']) gather(readPublished(folder, file).settings);
  return texts;
}

/** The slicer's settings: the published ones as it changes them, and its own. Faulty ones stop the build. */
export function makeDefinitionTexts(): DefinitionTexts {
  const texts = { ...translatePublished(), ...OWN_SETTINGS };
  const change = (id: string, changes: Partial<SettingDefinition<string>>) => {
    if (!texts[id]) throw new Error(`"${id}" is to be changed, but is no setting.`);
    // A key given as undefined still overwrites, which is how a change removes an `enabled`
    // condition.
    texts[id] = { ...texts[id], ...changes };
  };
  for (const [id, changes] of Object.entries(CHANGED_SETTINGS)) change(id, changes);
  // This must follow the changes: the note is added to the description they set, and 'False'
  // replaces any condition they gave.
  for (const id of NO_EFFECT)
    change(id, { enabled: 'False', description: `${texts[id]?.description} ${NO_EFFECT_NOTE}` });
  readDefinitions(texts);
  return texts;
}
