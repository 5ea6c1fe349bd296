import { existsSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { layerOf, type PrinterCatalogue, type PrinterProfileData } from '../../slicer/profiles/profileData';
import { type DefinitionTables, readDefinitions } from '../../slicer/settings/definitionTables';
import {
  type Expression,
  evaluate,
  namesIn,
  parseExpression,
  type SettingValue,
} from '../../slicer/settings/expression';
import { fillPlaceholders } from '../../slicer/settings/placeholders';
import { makeDefinitionTexts } from './definitions';
import {
  ENGINE_SOURCES,
  PRINTER_FOLDER,
  type PublishedFile,
  type PublishedSetting,
  readPublished,
  toLiteral,
  translate,
} from './published';

type Overrides = Record<string, Partial<PublishedSetting> | undefined>;

type Inherited = Omit<PublishedFile, 'overrides'> & { overrides: Overrides };

const ENDING = '.def.json';
const BASES = ['fdmprinter', 'fdmextruder'];

/** Taken over only as constants; anything more would freeze what the rows and the materials are there to change. */
const PRINT_SETTINGS = ['retraction_amount', 'retraction_speed', 'speed_print', 'speed_travel', 'adhesion_type'];
const STEP_SETTINGS = [...'xyze'].map((axis) => `machine_steps_per_mm_${axis}`);

/** Such as "M109 S[first_layer_temperature]": nothing fills it, and the printer would get it as it stands. */
const FOREIGN_PLACEHOLDER = /^[^;\n]*\[\w+\]/m;

const FLAVOR_SPELLINGS: Record<string, string | undefined> = {
  Marlin: 'RepRap (Marlin/Sprinter)',
  // The engine has always read this one as Marlin.
  RepRap: 'RepRap (Marlin/Sprinter)',
  MakerBot: 'Makerbot',
};

function mergeOverrides(lower: Overrides, upper: Overrides = {}): Overrides {
  const merged = Object.entries(upper).map(([id, override]) => [id, { ...lower[id], ...override }]);
  return { ...lower, ...Object.fromEntries(merged) };
}

/** A file with everything that it inherits, down to the base definitions. */
function readInherited(id: string | undefined): Inherited {
  if (!id || BASES.includes(id)) return { overrides: {} };
  const own = readPublished(PRINTER_FOLDER, id);
  const parent = readInherited(own.inherits);
  return {
    name: own.name ?? parent.name,
    metadata: { ...parent.metadata, ...own.metadata },
    overrides: mergeOverrides(parent.overrides, own.overrides),
  };
}

function listMachineSettings(): string[] {
  const folder = path.join(ENGINE_SOURCES, 'definitions');
  const ids = BASES.flatMap((base) =>
    Object.keys(readPublished(folder, base).settings?.['machine_settings'].children ?? {}),
  );
  return [...new Set(ids)];
}

/** Evaluates only what is asked for: printers compute other settings with functions that the slicer lacks. */
class PrinterValues {
  readonly #values: Record<string, SettingValue> = {};

  constructor(
    readonly overrides: Overrides,
    readonly tables: DefinitionTables,
  ) {}

  own(id: string): Expression | undefined {
    const { value, default_value } = this.overrides[id] ?? {};
    if (value !== undefined) return parseExpression(translate(value));
    return default_value === undefined ? undefined : parseExpression(toLiteral(default_value));
  }

  get(id: string): SettingValue {
    if (!Object.hasOwn(this.#values, id)) {
      const definition = this.tables.settingDefinitions[id];
      if (!definition) throw new Error(`"${id}" is no setting.`);
      const expression = this.own(id) ?? definition.value;
      for (const input of namesIn(expression)) this.get(input);
      this.#values[id] = this.#ofItsKind(id, evaluate(expression, this.#values));
    }
    return this.#values[id];
  }

  /** Printers write numbers and truth values as texts, too. */
  #ofItsKind(id: string, value: SettingValue | null): SettingValue {
    const { type, options } = this.tables.settingDefinitions[id];
    if (type === 'bool') return /^(true|1)$/i.test(String(value));
    if (type === 'float' || type === 'int' || type === 'extruder') {
      if (!Number.isFinite(Number(value))) throw new Error(`${id} is no number.`);
      return Number(value);
    }
    if (!options) return String(value);
    const spelt = String(value).trim();
    const meant = FLAVOR_SPELLINGS[spelt] ?? spelt;
    const option = options.find((option) => option.id.toLowerCase() === meant.toLowerCase());
    if (!option) throw new Error(`"${value}" is no option of ${id}.`);
    return option.id;
  }
}

function readExtruder(printer: Inherited): Overrides {
  // The package has its files' names in lower case.
  const id = printer.metadata?.machine_extruder_trains?.['0']?.toLowerCase();
  if (id && !BASES.includes(id) && !existsSync(path.join(PRINTER_FOLDER, id + ENDING))) {
    throw new Error(`The extruder ${id} is missing.`);
  }
  return readInherited(id).overrides;
}

/** Throws for a printer that the slicer cannot serve. */
function makeProfile(printer: Inherited, machineIds: string[], tables: DefinitionTables): PrinterProfileData {
  const source = new PrinterValues(mergeOverrides(printer.overrides, readExtruder(printer)), tables);
  if (source.get('machine_extruder_count') !== 1) throw new Error('It has several extruders.');
  const wantsX3g = printer.metadata?.file_formats === 'application/x3g';
  if (wantsX3g && !STEP_SETTINGS.every((id) => source.own(id))) throw new Error('X3G needs steps per millimetre.');

  const constants = PRINT_SETTINGS.filter((id) => isConstant(source, id));
  const given = [...machineIds.filter((id) => source.own(id)), 'material_diameter', ...constants];
  const values = Object.fromEntries(given.map((id) => [id, source.get(id)]));
  const anyText = Object.fromEntries(tables.dag.map((id) => [id, '']));
  for (const id of ['machine_start_gcode', 'machine_end_gcode']) {
    const code = fillPlaceholders(String(source.get(id)), anyText);
    if (FOREIGN_PLACEHOLDER.test(code)) throw new Error(`${id} holds a placeholder in square brackets.`);
  }
  return {
    name: printer.name?.trim() ?? '',
    defaultValues: layerOf({ ...values, __crv_output_type: wantsX3g ? 'x3g' : 'gcode' }),
    variance: [],
  };
}

function isConstant(source: PrinterValues, id: string): boolean {
  const expression = source.own(id);
  return expression !== undefined && namesIn(expression).length === 0;
}

/** The visible printers with one extruder, and the reason for each visible one that is left out. */
export function makeCatalogue(): { catalogue: PrinterCatalogue; leftOut: Record<string, string> } {
  const tables = readDefinitions(makeDefinitionTexts());
  const machineIds = listMachineSettings();
  const catalogue: PrinterCatalogue = {};
  const leftOut: Record<string, string> = {};
  for (const file of readdirSync(PRINTER_FOLDER).filter((name) => name.endsWith(ENDING))) {
    const id = path.basename(file, ENDING);
    try {
      const printer = readInherited(id);
      if (!printer.metadata?.visible || !printer.metadata.machine_extruder_trains) continue;
      catalogue[id] = makeProfile(printer, machineIds, tables);
    } catch (error) {
      leftOut[id] = error instanceof Error ? error.message : String(error);
    }
  }
  return { catalogue, leftOut };
}
