import { type Expression, namesIn, parseExpression } from './expression';

export const SETTING_TYPES = ['float', 'int', 'extruder', 'bool', 'enum', 'str', 'polygon', 'polygons'] as const;
export type SettingType = (typeof SETTING_TYPES)[number];

/** One setting; the build writes its expressions as texts, the page holds them as trees. */
export interface SettingDefinition<Formula = Expression> {
  label: string;
  description: string;
  type: SettingType;
  unit?: string;
  options?: { id: string; value: string }[];
  children?: string[];
  parent?: string;
  value: Formula;
  min?: Formula;
  max?: Formula;
  enabled?: Formula;
}

export type DefinitionTexts = Record<string, SettingDefinition<string>>;

const PROPERTIES = ['value', 'min', 'max', 'enabled'] as const;
type Readers = Partial<Record<(typeof PROPERTIES)[number], string[]>>;

export interface DefinitionTables {
  settingDefinitions: Record<string, SettingDefinition>;
  /** Every id, after all those that its expressions read. */
  dag: string[];
  /** For each setting, those whose expressions read it. */
  deps: Record<string, Readers | undefined>;
}

function parseDefinition({ value, min, max, enabled, ...rest }: SettingDefinition<string>): SettingDefinition {
  const parse = (source: string | undefined) => (source === undefined ? undefined : parseExpression(source));
  return { ...rest, value: parseExpression(value), min: parse(min), max: parse(max), enabled: parse(enabled) };
}

function inputsOf(definition: SettingDefinition, property: (typeof PROPERTIES)[number]): string[] {
  const expression = definition[property];
  return expression ? namesIn(expression) : [];
}

function sortByInputs(definitions: Record<string, SettingDefinition>): string[] {
  const sorted = new Set<string>();
  const visit = (id: string, chain: string[]) => {
    if (sorted.has(id)) return;
    if (chain.includes(id)) throw new Error(`Settings depend on each other: ${[...chain, id].join(' → ')}`);
    const inputs = PROPERTIES.flatMap((property) => inputsOf(definitions[id], property));
    for (const input of inputs) visit(input, [...chain, id]);
    sorted.add(id);
  };
  for (const id of Object.keys(definitions)) visit(id, []);
  return [...sorted];
}

function listReaders(definitions: Record<string, SettingDefinition>): DefinitionTables['deps'] {
  const deps: DefinitionTables['deps'] = {};
  for (const [id, definition] of Object.entries(definitions)) {
    for (const property of PROPERTIES) {
      for (const input of inputsOf(definition, property)) {
        if (!Object.hasOwn(definitions, input)) throw new Error(`The setting ${id} reads "${input}", which is none.`);
        deps[input] ??= {};
        deps[input][property] ??= [];
        deps[input][property].push(id);
      }
    }
  }
  return deps;
}

/** Throws for a syntax error, an unknown name or a cycle. */
export function readDefinitions(texts: DefinitionTexts): DefinitionTables {
  const settingDefinitions = Object.fromEntries(Object.entries(texts).map(([id, text]) => [id, parseDefinition(text)]));
  const deps = listReaders(settingDefinitions);
  return { settingDefinitions, dag: sortByInputs(settingDefinitions), deps };
}
