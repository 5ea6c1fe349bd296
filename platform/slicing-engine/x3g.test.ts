import { expect, test } from 'vitest';
import { deviation, readGcodeFacts } from '../../tests/gcodeFacts';
import { makeCatalogue } from '../../tools/slicer/catalogue';
import { box, settingTexts, trialPrint } from '../../tools/slicer/trialPrint';
import { PrintSettings } from './printSettings';
import { convert_to_x3g } from './x3g';

const PRINTER = { ...makeCatalogue().catalogue['mbot3d_grid2plus'].defaultValues.values, layer_height: 0.2 };

const LENGTHS: Record<number, number> = {
  131: 8,
  132: 8,
  135: 6,
  137: 2,
  139: 25,
  140: 21,
  141: 6,
  144: 2,
  150: 3,
  151: 2,
  154: 2,
  155: 32,
};

function readCommands(file: Uint8Array): Buffer[] {
  const commands: Buffer[] = [];
  for (let at = 0; at < file.length; at += commands[commands.length - 1].length) {
    const ofOwnLength: Record<number, number> = { 136: 4 + file[at + 3], 153: file.indexOf(0, at + 5) + 1 - at };
    const length = LENGTHS[file[at]] ?? ofOwnLength[file[at]];
    if (!length) throw new Error(`Unknown command ${file[at]} at ${at}`);
    commands.push(Buffer.from(file.subarray(at, at + length)));
  }
  return commands;
}

test('a cube homes, heats and waits, and is printed in the steps of its printer', { timeout: 120_000 }, async () => {
  const print = await trialPrint([box(20, 20, 20)], { ...PRINTER, adhesion_type: 'none' });
  const commands = readCommands(print.toX3g());
  const ids = commands.map((command) => command[0]);
  expect(ids.slice(0, 16)).toEqual([136, 141, 136, 136, 141, 135, 153, 132, 131, 140, 155, 131, 144, 139, 155, 135]);

  const fan = commands.findIndex((command) => command[0] === 136 && command[2] === 13);
  const moves = commands.slice(fan).filter((command) => command[0] === 155);
  const feederSteps = moves.map((move) => move.readInt32LE(13));
  const xs = new Set(moves.filter((_, index) => feederSteps[index] < 0).map((move) => move.readInt32LE(1)));
  expect([Math.min(...xs), xs.has(-836), xs.has(836), Math.max(...xs)]).toEqual([-871, true, true, 871]);
  const fed = feederSteps.reduce((sum, steps) => sum + steps);
  expect(deviation(fed, -96.275 * readGcodeFacts(print.gcode).filament)).toBeLessThan(0.001);
});

test('homing follows the endstops, and an unknown command is quoted', () => {
  const convert = (gcode: string) =>
    convert_to_x3g(new TextEncoder().encode(gcode), new PrintSettings(settingTexts(PRINTER)));
  expect(readCommands(convert('G28')).map((command) => [...command.subarray(0, 2)])).toEqual([
    [132, 0b100],
    [131, 0b011],
  ]);
  expect(() => convert('G21\nG29 ;level\n')).toThrow('"G29 ;level"');
});
