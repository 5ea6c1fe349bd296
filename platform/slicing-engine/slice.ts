import { BuildVolume } from './buildVolume';
import { CheckedPrint } from './checkedPrint';
import { type EngineFactory, type EngineOutput, runEngine } from './engine';
import { readerOf } from './gcodeReader';
import { assertWarmEnough, heatsByItself, withHotNozzle } from './heat';
import { PrintSettings, readSettingList } from './printSettings';
import { type Bytes, decode, encode, fullTypeName, type Messages, type SlicerWorkerAnswer } from './schema';
import { type MeshFile, readCorners, writeMeshFiles } from './solids';

export type Post = (answer: SlicerWorkerAnswer, transfer?: ArrayBuffer[]) => void;
type Send = <Type extends keyof Messages>(type: Type, message: Messages[Type]) => void;

/** The printer's own codes are put in afterwards, so that nothing in them is taken for a line of the engine. */
const START_MARK = ';START_CODE';
const END_MARK = ';END_CODE';

const ALWAYS = {
  machine_start_gcode: START_MARK,
  machine_end_gcode: END_MARK,
  machine_extruder_count: '1',
  extruders_enabled_count: '1',
  // The engine reads it as a scale; for the materials it is a note.
  material_shrinkage_percentage: '100',
};

const THINNEST_LAYER = 0.001;
const ENGINE_SHARE = 0.95;
const LARGE_PIECE = 2 ** 24;
/** What stands in the header for a bounding box that the flavour does not keep. */
const UNKNOWN_BOUND = /:-?2\.14748e\+06$/;

function readRequest(bytes: Bytes): { settings: PrintSettings; meshes: MeshFile[] } {
  let request: Messages['Slice'];
  try {
    request = decode('Slice', bytes);
  } catch {
    throw new Error('The request to slice could not be read. Reload the slicer and slice again.');
  }
  const settings = new PrintSettings({
    ...readSettingList(request.globalSettings?.settings),
    ...readSettingList(request.extruders.at(0)?.settings?.settings),
  });
  const solids = request.objectLists
    .flatMap(({ objects }) => objects)
    .map((object) => ({ corners: readCorners(object.vertices), settings: readSettingList(object.settings) }));
  return { settings, meshes: writeMeshFiles(solids) };
}

function assertLayerHeights(settings: PrintSettings): void {
  for (const [id, name] of [
    ['layer_height', 'layer height'],
    ['layer_height_0', 'initial layer height'],
  ]) {
    if (settings.number(id) >= THINNEST_LAYER) continue;
    throw new Error(`A layer height of ${settings.text(id)} mm cannot be printed. Set the ${name} above 0.`);
  }
}

function finishHeader(header: readonly string[], settings: PrintSettings, volume: BuildVolume): string {
  const clamp = (_: string, key: string, axis: string, value: string) =>
    `${key}${axis}:${volume.clamp('XYZ'.indexOf(axis), Number(value))}`;
  return header
    .filter((line) => !UNKNOWN_BOUND.test(line))
    .map((line) => line.replace(/(MIN\.?|MAX\.?)([XYZ]):(-?[\d.]+)$/, clamp) + settings.lineEnd)
    .join('');
}

/** The engine takes the printer to count absolutely after the start code; else each move would feed all before it again. */
function finishStartCode(settings: PrintSettings): string {
  const code = settings.text('machine_start_gcode');
  const reader = readerOf(code);
  while (reader.next());
  const lines = [code];
  if (reader.movesAreRelative) lines.push('G90');
  if (reader.feedIsRelative && !settings.flag('relative_extrusion')) lines.push('M82');
  return lines.map((line) => line + settings.lineEnd).join('');
}

function finishHead(head: string, settings: PrintSettings): string {
  const withoutDummyHeader = head.slice(head.indexOf(';Generated with'));
  const [before, after] = withoutDummyHeader.split(START_MARK + settings.lineEnd);
  return withHotNozzle(before, finishStartCode(settings), after, settings);
}

/** The engine never gets to write its last lines, on which some end codes count. */
function finishTail(tail: string, settings: PrintSettings): string {
  const lastLines = [
    settings.text('machine_end_gcode'),
    ...(heatsByItself(settings) ? [] : ['M104 S0']),
    ';End of Gcode',
  ];
  return tail.slice(0, tail.indexOf(END_MARK)) + lastLines.map((line) => line + settings.lineEnd).join('');
}

/** Joins neighbours up to that many bytes: the page copies what it has with every piece that comes. */
function* joinPieces(pieces: readonly Uint8Array[]): Generator<Bytes> {
  let size = 0;
  let from = 0;
  for (const [at, piece] of pieces.entries()) {
    size += piece.length;
    if (size < LARGE_PIECE && at < pieces.length - 1) continue;
    const joined = new Uint8Array(size);
    for (let place = 0; from <= at; place += pieces[from++].length) joined.set(pieces[from], place);
    yield joined;
    size = 0;
  }
}

function sendPrint({ gcode, header }: EngineOutput, settings: PrintSettings, volume: BuildVolume, send: Send): void {
  const print = new CheckedPrint(gcode, settings, volume);
  if (print.isEmpty) return;
  const encoder = new TextEncoder();
  const [head, tail] = [finishHead(print.head, settings), finishTail(print.tail, settings)];
  for (const layer of print.layers) send('LayerOptimized', layer);
  send('PrintTimeMaterialEstimates', print.estimates);
  const pieces = [encoder.encode(head), ...print.pieces, encoder.encode(tail)];
  for (const data of joinPieces(pieces)) send('GCodeLayer', { data });
  send('GCodePrefix', { data: encoder.encode(finishHeader(header, settings, volume)) });
}

/** Slices one encoded request and answers with its settings. A print that fails a check sends no G-code. */
export async function slice(request: Bytes, createEngine: EngineFactory, post: Post): Promise<PrintSettings> {
  const send: Send = (type, message) => {
    const bytes = encode(type, message);
    post({ fn: 'pb', args: [fullTypeName(type), bytes] }, [bytes.buffer]);
  };
  const { settings, meshes } = readRequest(request);
  assertLayerHeights(settings);
  assertWarmEnough(settings);
  const volume = new BuildVolume(settings);
  let reported = 0;
  const progress = (share: number) => {
    if (!(share > reported && share <= 1)) return;
    reported = share;
    send('Progress', { amount: share * ENGINE_SHARE });
  };
  if (meshes.length > 0) {
    const output = await runEngine(
      createEngine,
      meshes,
      { ...settings.texts, ...ALWAYS },
      {
        progress,
        print: (line) => post({ fn: 'print', args: [line] }),
        printErr: (line) => post({ fn: 'printErr', args: [line] }),
      },
    );
    sendPrint(output, settings, volume, send);
  }
  send('Progress', { amount: 1 });
  send('SlicingFinished', {});
  return settings;
}
