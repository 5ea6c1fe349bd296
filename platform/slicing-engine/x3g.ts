import { command, GcodeReader, NO_COMMAND, Word } from './gcodeReader';
import type { PrintSettings } from './printSettings';
import type { Bytes } from './schema';
import { namedAxes, X3G_AXES, X3gAxes } from './x3gAxes';
import { ToolAction, X3g, X3gWriter } from './x3gWriter';

const ALL_AXES = 0b11111;
const ENABLE = 0x80;
const POLL_MILLISECONDS = 100;
const NO_TIMEOUT = 0xffff;
const DISPLAY_COLUMNS = 20;
const LAST_PIECE_OF_MESSAGE = 0b10;
const BUILD_NAME = 'Corvane';

/** Modes that the reader follows, and what an X3G printer keeps to itself: feeder, acceleration and jerk. */
const WITHOUT_COMMAND = 'G21 G90 G91 M82 M83 M101 M103 M105 M204 M205';

function translations(line: GcodeReader, file: X3gWriter, settings: PrintSettings): Record<string, () => void> {
  const axes = new X3gAxes(file, line, settings);
  const tool = () => line.value(Word.T, 0);
  const action = (kind: ToolAction, length: number) => file.u8(X3g.ToolAction).u8(tool()).u8(kind).u8(length);
  const heat = (kind: ToolAction) => {
    if (line.has(Word.S)) action(kind, 2).u16(line.value(Word.S));
  };
  const wait = (kind: X3g) => file.u8(kind).u8(tool()).u16(POLL_MILLISECONDS).u16(NO_TIMEOUT);
  const heatAndWait = (kind: ToolAction, waitKind: X3g) => {
    heat(kind);
    if (line.value(Word.S) !== 0) wait(waitKind);
  };
  const platformIsHeated = settings.flag('machine_heated_bed');
  let isBuilding = false;
  const startBuild = () => {
    if (!isBuilding) file.u8(X3g.StartBuild).i32(0).text(BUILD_NAME);
    isBuilding = true;
  };
  const endBuild = () => {
    if (isBuilding) file.u8(X3g.EndBuild).u8(0);
    isBuilding = false;
  };

  return {
    [WITHOUT_COMMAND]: () => {},
    'G0 G1': () => axes.move(),
    G4: () => file.u8(X3g.Delay).i32(line.value(Word.P, line.value(Word.S, 0) * 1000)),
    G28: () => axes.homeToEndstops(),
    G92: () => axes.setPosition(),
    G130: () => {
      X3G_AXES.forEach((word, axis) => {
        if (line.has(word)) file.u8(X3g.SetCurrent).u8(axis).u8(line.value(word));
      });
    },
    G161: () => axes.home(X3g.HomeToMinimum, namedAxes(line)),
    G162: () => axes.home(X3g.HomeToMaximum, namedAxes(line)),
    M17: () => file.u8(X3g.EnableAxes).u8(ENABLE | (namedAxes(line) || ALL_AXES)),
    'M18 M84': () => file.u8(X3g.EnableAxes).u8(namedAxes(line) || ALL_AXES),
    M70: () => {
      const message = /[(;]([^)]*)/.exec(line.text())?.[1].trim().slice(0, DISPLAY_COLUMNS) ?? '';
      file.u8(X3g.ShowMessage).u8(LAST_PIECE_OF_MESSAGE).u8(0).u8(0).u8(line.value(Word.P, 0)).text(message);
    },
    M72: () => file.u8(X3g.PlaySong).u8(line.value(Word.P, 0)),
    M73: () => {
      const percentage = line.value(Word.P, 0);
      if (percentage < 100) startBuild();
      file.u8(X3g.SetPercentage).u8(percentage).u8(0);
      if (percentage >= 100) endBuild();
    },
    M104: () => heat(ToolAction.NozzleTemperature),
    M109: () => heatAndWait(ToolAction.NozzleTemperature, X3g.WaitForTool),
    'M106 M126': () => action(ToolAction.Fan, 1).u8(line.value(Word.S) === 0 ? 0 : 1),
    'M107 M127': () => action(ToolAction.Fan, 1).u8(0),
    M116: () => {
      if (platformIsHeated) wait(X3g.WaitForPlatform);
      wait(X3g.WaitForTool);
    },
    M131: () => file.u8(X3g.StoreHome).u8(namedAxes(line)),
    M132: () => {
      file.u8(X3g.RecallHome).u8(namedAxes(line));
      axes.forget(namedAxes(line));
    },
    M133: () => wait(X3g.WaitForTool),
    M134: () => wait(X3g.WaitForPlatform),
    'M135 T0': () => file.u8(X3g.ChangeTool).u8(tool()),
    M136: startBuild,
    M137: endBuild,
    M140: () => heat(ToolAction.PlatformTemperature),
    M190: () => heatAndWait(ToolAction.PlatformTemperature, X3g.WaitForPlatform),
    M320: () => file.u8(X3g.SetAcceleration).u8(1),
    M321: () => file.u8(X3g.SetAcceleration).u8(0),
  };
}

/** Steps, endstops and greatest speeds are those of the settings. */
export function convert_to_x3g(gcode: Bytes, settings: PrintSettings): Bytes {
  const line = new GcodeReader(gcode);
  const file = new X3gWriter();
  const byCommand = new Map(
    Object.entries(translations(line, file, settings)).flatMap(([names, translate]) =>
      names.split(' ').map((name) => [command(name), translate] as const),
    ),
  );
  while (line.next()) {
    if (line.command === NO_COMMAND) continue;
    const translate = byCommand.get(line.command);
    if (!translate || (line.isMove && !line.isNumeric)) {
      throw new Error(
        `X3G has no command for the line "${line.text().trim()}". Take it out of the printer's start or end code.`,
      );
    }
    translate();
  }
  return file.finish();
}
