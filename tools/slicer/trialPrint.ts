/*
 * Runs a whole slicing job inside Node, from triangles and setting values to G-code. The values
 * are evaluated against the shared tables and turned into texts, encoded with the objects into a
 * request, and sliced by the engine; its answers are then gathered into one result. The tables and
 * the engine factory are made once, when the module loads, and serve every print.
 */
import { BoxGeometry, type BufferGeometry } from 'three';
import {
  type Bytes,
  decode,
  encodeSlice,
  fullTypeName,
  type LayerOptimized,
  type Messages,
  type PrintTimeMaterialEstimates,
  type SlicerWorkerAnswer,
} from '../../platform/slicing-engine/schema';
import { slice } from '../../platform/slicing-engine/slice';
import { convert_to_x3g } from '../../platform/slicing-engine/x3g';
import { readDefinitions } from '../../slicer/settings/definitionTables';
import type { SettingValue } from '../../slicer/settings/expression';
import { withFilledCodes } from '../../slicer/settings/placeholders';
import { noOverrides, SettingsEvaluator } from '../../slicer/settings/settingsEvaluator';
import { makeDefinitionTexts } from './definitions';
import { loadEngineInNode } from './engineInNode';

export type Values = Record<string, SettingValue>;
export type Triangles = Float32Array<ArrayBuffer>;

export const tables = readDefinitions(makeDefinitionTexts());
const createEngine = loadEngineInNode();

export const PLAIN_PRINTER: Values = {
  machine_width: 220,
  machine_depth: 220,
  machine_height: 250,
  machine_heated_bed: true,
  material_diameter: 1.75,
  layer_height: 0.2,
  layer_height_0: 0.2,
  default_material_print_temperature: 200,
  adhesion_type: 'none',
};

/**
 * The values are copied, so the evaluator never holds the caller's own object.
 */
export const evaluated = (values: Values) => new SettingsEvaluator({ ...noOverrides(), values: { ...values } }, tables);

export const settingTexts = (values: Values) => withFilledCodes(evaluated(values).getAllSettingsAsStrings());

/**
 * Gives nine numbers per triangle, three for each corner. An indexed geometry shares its corners
 * between triangles, so it has to be unrolled first.
 */
export const trianglesOf = (geometry: BufferGeometry): Triangles =>
  new Float32Array((geometry.index ? geometry.toNonIndexed() : geometry).attributes['position'].array);

/** A box with the middle of its underside at the given place. */
export const box = (width: number, depth: number, height: number, x = 0, y = 0, z = 0): Triangles =>
  trianglesOf(new BoxGeometry(width, depth, height).translate(x, y, z + height / 2));

export const requestFor = (objects: readonly Triangles[], texts: Record<string, string>): Bytes =>
  encodeSlice(
    objects.map((positions) => ({ positions, settings: {} })),
    texts,
  );

export interface Print {
  gcode: string;
  layers: LayerOptimized[];
  estimates: PrintTimeMaterialEstimates | undefined;
  progress: number[];
  isFinished: boolean;
}

/**
 * Sorts the answers by message type, whatever order the types arrived in. Within one type the
 * order of arrival is kept, which the G-code of the layers depends on.
 */
export function gatherPrint(answers: readonly SlicerWorkerAnswer[]): Print {
  const all = <Type extends keyof Messages>(type: Type) =>
    answers.flatMap((answer) =>
      answer.fn === 'pb' && answer.args[0] === fullTypeName(type) ? [decode(type, answer.args[1])] : [],
    );
  // The prefix is put before the layers even if it came after them. The bytes are joined before
  // they are decoded, so a character split between two messages survives.
  return {
    gcode: Buffer.concat([...all('GCodePrefix'), ...all('GCodeLayer')].map(({ data }) => data)).toString(),
    layers: all('LayerOptimized'),
    estimates: all('PrintTimeMaterialEstimates').at(0),
    progress: all('Progress').map(({ amount }) => amount),
    isFinished: all('SlicingFinished').length > 0,
  };
}

/** What the worker does with a request, without a worker. */
export async function printRequest(request: Bytes, answers: SlicerWorkerAnswer[] = []) {
  // The answers go into the caller's list as they come, so a caller that passes one still has them
  // when slicing fails.
  const settings = await slice(request, createEngine, (answer) => answers.push(answer));
  const print = gatherPrint(answers);
  // X3G is converted only on request, with the settings that this very slice returned.
  return { ...print, toX3g: () => convert_to_x3g(new TextEncoder().encode(print.gcode), settings) };
}

export const trialPrint = (objects: readonly Triangles[], values: Values) =>
  printRequest(requestFor(objects, settingTexts(values)));
