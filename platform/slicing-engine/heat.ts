import { command, readerOf, Word } from './gcodeReader';
import type { PrintSettings } from './printSettings';

const COLDEST_PRINT = 150;
const [SET_HEAT, SET_HEAT_AND_WAIT, ALLOW_COLD] = ['M104', 'M109', 'M302'].map(command);
const WAITS = ['M116', 'M133'].map(command);

/** Printers of the flavour "UltiGCode" take their temperatures from their own menus. */
export const heatsByItself = (settings: PrintSettings) => settings.flavor === 'UltiGCode';

const controlsHeat = (settings: PrintSettings) =>
  !heatsByItself(settings) && settings.flag('machine_nozzle_temp_enabled');

/** To the engine 0 means "like the other layers". */
const firstLayerHeat = (settings: PrintSettings) =>
  settings.number('material_print_temperature_layer_0') || settings.number('material_print_temperature');

function allowsColdExtrusion(startCode: string): boolean {
  for (const reader = readerOf(startCode); reader.next(); ) if (reader.command === ALLOW_COLD) return true;
  return false;
}

export function assertWarmEnough(settings: PrintSettings): void {
  if (!controlsHeat(settings)) return;
  const coldest = Math.min(firstLayerHeat(settings), settings.number('material_print_temperature'));
  if (coldest >= COLDEST_PRINT || allowsColdExtrusion(settings.text('machine_start_gcode'))) return;
  throw new Error(
    `The nozzle would be too cold: ${coldest} °C. Set a printing temperature of ${COLDEST_PRINT} °C or more. ` +
      "For filament that melts below that, put M302 into the printer's start code, which lifts the machine's own guard.",
  );
}

function endsHot(code: string, heat: number): boolean {
  let target = 0;
  let hasWaited = false;
  for (const reader = readerOf(code); reader.next(); ) {
    if (reader.value(Word.T, 0) !== 0) continue;
    if (reader.command === SET_HEAT || reader.command === SET_HEAT_AND_WAIT) {
      const asked = reader.value(Word.S, reader.value(Word.R, target));
      if (asked !== target) hasWaited = false;
      target = asked;
    }
    if (reader.command === SET_HEAT_AND_WAIT || WAITS.includes(reader.command)) hasWaited = true;
  }
  return hasWaited && Math.abs(target - heat) < 1;
}

/**
 * Joins the start code with the engine's lines around it, so that the nozzle is hot at their end. A missing wait goes
 * before the start code, which may already push filament; behind it, if that code sets another heat.
 */
export function withHotNozzle(before: string, startCode: string, after: string, settings: PrintSettings): string {
  const asWritten = before + startCode + after;
  if (!controlsHeat(settings)) return asWritten;
  const heat = Number(firstLayerHeat(settings).toFixed(1));
  const lines = settings.flavor === 'Makerbot' ? [`M104 S${heat}`, 'M116'] : [`M109 S${heat}`];
  const wait = lines.map((line) => line + settings.lineEnd).join('');
  const ways = [asWritten, before + wait + startCode + after, before + startCode + wait + after];
  return ways.find((code) => endsHot(code, heat)) ?? asWritten + wait;
}
