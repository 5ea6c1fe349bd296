import { type BuildVolume, nameOfPart } from './buildVolume';
import { command, GcodeReader, NO_COMMAND, Word } from './gcodeReader';
import { LayerPath } from './layerPath';
import type { PrintSettings } from './printSettings';
import { type Bytes, type LayerOptimized, LineType, type PrintTimeMaterialEstimates } from './schema';

const LINE_TYPES: Record<string, LineType | undefined> = {
  'WALL-OUTER': LineType.OuterWall,
  'WALL-INNER': LineType.InnerWall,
  SKIN: LineType.Skin,
  SUPPORT: LineType.Support,
  SKIRT: LineType.SkirtBrim,
  FILL: LineType.Infill,
  'SUPPORT-INTERFACE': LineType.SupportInterface,
};
const VOLUMETRIC_FLAVORS = ['RepRap (Volumetric)', 'UltiGCode'];
const RAFT_THICKNESSES = ['raft_base_thickness', 'raft_interface_thickness'];

/** "Bits from Bytes" switches the feeder on and off, and sets its turns a minute. */
const [FEEDER_ON, FEEDER_OFF, FEEDER_TURNS] = ['M101', 'M103', 'M108'].map(command);
const FILAMENT_A_TURN = 4;

/** Reads the engine's file once: checks its layers, pulls stray travels back, and gathers records and estimates. */
export class CheckedPrint {
  readonly layers: LayerOptimized[] = [];
  /** The G-code from the first layer to the last, in pieces. */
  readonly pieces: Bytes[] = [];
  /** What the engine wrote before the first layer, and after the last. */
  readonly head: string;
  readonly tail: string;

  readonly #gcode: Bytes;
  readonly #reader: GcodeReader;
  readonly #settings: PrintSettings;
  readonly #volume: BuildVolume;
  readonly #volumeAUnit: number;
  readonly #secondsByType = new Float64Array(LineType.NumPrintFeatureTypes);
  /** The head's place as the finished file has it. */
  readonly #from = new Float64Array(3);
  readonly #to = new Float64Array(3).fill(Number.NaN);
  #layer: LayerPath | undefined;
  #type = LineType.NoneType;
  #part = '';
  #firstLayerAt: number | undefined;
  #copiedUpTo = 0;
  #elapsed = 0;
  #feederIsOn = false;
  #feederTurns = 0;
  #fedVolume = 0;
  #usedVolume = 0;
  #hasExtrusion = false;

  constructor(gcode: Bytes, settings: PrintSettings, volume: BuildVolume) {
    this.#gcode = gcode;
    this.#reader = new GcodeReader(gcode);
    this.#settings = settings;
    this.#volume = volume;
    this.#volumeAUnit = VOLUMETRIC_FLAVORS.includes(settings.flavor) ? 1 : settings.filamentArea;
    while (this.#reader.next()) this.#readLine();
    volume.assertFit();
    this.head = new TextDecoder().decode(gcode.subarray(0, this.#firstLayerAt ?? 0));
    this.tail = new TextDecoder().decode(gcode.subarray(this.#copiedUpTo));
  }

  get isEmpty(): boolean {
    return !this.#hasExtrusion;
  }

  get estimates(): PrintTimeMaterialEstimates {
    const seconds = this.#secondsByType;
    return {
      timeNone: seconds[LineType.NoneType],
      timeInset_0: seconds[LineType.OuterWall],
      timeInsetX: seconds[LineType.InnerWall],
      timeSkin: seconds[LineType.Skin],
      timeSupport: seconds[LineType.Support],
      timeSkirt: seconds[LineType.SkirtBrim],
      timeInfill: seconds[LineType.Infill],
      timeSupportInfill: seconds[LineType.SupportInfill],
      timeTravel: seconds[LineType.MoveCombing],
      timeRetract: seconds[LineType.MoveRetraction],
      timeSupportInterface: seconds[LineType.SupportInterface],
      materialEstimates: [{ id: 0, materialAmount: this.#usedVolume }],
    };
  }

  #readLine(): void {
    const reader = this.#reader;
    this.#fedVolume += reader.fed * this.#volumeAUnit;
    if (reader.isComment) this.#readComment(reader.text());
    if (!this.#layer || reader.command === NO_COMMAND) return;
    if (!reader.isNumeric) throw this.#faultyLine('holds something that is no number', 'flows, widths and speeds');
    if (reader.isMove) this.#readMove(this.#layer);
    else if (reader.command === FEEDER_TURNS) this.#feederTurns = reader.value(Word.S);
    else if (reader.command === FEEDER_ON) this.#feederIsOn = true;
    else if (reader.command === FEEDER_OFF) this.#feederIsOn = false;
  }

  #faultyLine(fault: string, suspects: string): Error {
    return new Error(`The line "${this.#reader.text().trim()}" ${fault}. Check the ${suspects} in the settings.`);
  }

  #readComment(comment: string): void {
    const [key, value = ''] = comment.trim().split(':');
    if (key === ';LAYER') this.#beginLayer(Number(value));
    else if (key === ';TIME_ELAPSED') this.#endLayer(Number(value));
    else if (key === ';TYPE') this.#type = LINE_TYPES[value] ?? LineType.Support;
    this.#part = nameOfPart(this.#type, this.#layer?.id ?? 0);
  }

  #beginLayer(id: number): void {
    if (this.#firstLayerAt === undefined) {
      this.#firstLayerAt = this.#reader.start;
      this.#copiedUpTo = this.#reader.start;
    }
    const raftThickness = RAFT_THICKNESSES[this.layers.length] ?? 'raft_surface_thickness';
    const modelThickness = id === 0 ? 'layer_height_0' : 'layer_height';
    this.#layer = new LayerPath(id, this.#settings.number(id < 0 ? raftThickness : modelThickness));
  }

  #endLayer(elapsed: number): void {
    if (!this.#layer) return;
    this.#copyUpTo(this.#reader.end + 1);
    if (!this.#layer.isEmpty) {
      this.layers.push(this.#layer.toRecord(elapsed - this.#elapsed, this.#to[2], this.#secondsByType));
      this.#elapsed = elapsed;
    }
    this.#layer = undefined;
  }

  #copyUpTo(end: number): void {
    this.pieces.push(this.#gcode.subarray(this.#copiedUpTo, end));
    this.#copiedUpTo = end;
  }

  #readMove(layer: LayerPath): void {
    const reader = this.#reader;
    if (!(reader.feedRate > 0)) throw this.#faultyLine('moves without any speed', 'speeds');
    for (let axis = 0; axis < 3; axis++) {
      this.#from[axis] = this.#to[axis];
      this.#to[axis] = reader.to[axis];
    }
    const extruded = this.#extrudedVolume();
    this.#usedVolume = Math.max(this.#usedVolume, this.#fedVolume);
    if (extruded > 0) {
      this.#hasExtrusion = true;
      this.#volume.noteExtrusion(reader.from, reader.to, this.#part);
    } else if (this.#volume.isLeftBy(reader.to)) this.#pullBack();
    const travel = reader.isRetracted ? LineType.MoveRetraction : LineType.MoveCombing;
    layer.add(this.#from, this.#to, extruded > 0 ? this.#type : travel, reader.feedRate / 60, extruded);
  }

  /** What the move lays down along its way. */
  #extrudedVolume(): number {
    const { from, to, fed, feedRate } = this.#reader;
    if (from[0] === to[0] && from[1] === to[1]) return 0;
    if (!this.#feederIsOn) return this.#reader.has(Word.X) ? Math.max(0, fed) * this.#volumeAUnit : 0;
    const minutes = Math.hypot(to[0] - from[0], to[1] - from[1]) / feedRate;
    const volume = minutes * this.#feederTurns * FILAMENT_A_TURN * this.#volumeAUnit;
    this.#fedVolume += volume;
    return volume;
  }

  #pullBack(): void {
    const reader = this.#reader;
    const within = this.#volume.pullBack(reader.to).map((value) => Number(value.toFixed(3)));
    this.#to.set(within);
    const line = reader.text().replace(/([XYZ])-?[\d.]+/g, (_, axis: string) => axis + within['XYZ'.indexOf(axis)]);
    this.#copyUpTo(reader.start);
    this.pieces.push(new TextEncoder().encode(line));
    this.#copiedUpTo = reader.end;
  }
}
