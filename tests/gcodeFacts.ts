export type Range = [from: number, to: number];

export interface GcodeFacts {
  layers: number;
  /** Millimetres of filament laid down within the layers. */
  filament: number;
  /** What the header promises. */
  header: { seconds: number; filament: number };
  /** Of the extruding moves, and of all moves within the layers. */
  extruded: { x: Range; y: Range; z: Range };
  moved: { x: Range; y: Range; z: Range };
  /** Every temperature above zero that is asked for. */
  nozzle: number[];
  bed: number[];
}

const noExtents = (): GcodeFacts['extruded'] => ({
  x: [Infinity, -Infinity],
  y: [Infinity, -Infinity],
  z: [Infinity, -Infinity],
});

function stretch(extents: GcodeFacts['extruded'], head: Record<'x' | 'y' | 'z', number>): void {
  for (const axis of ['x', 'y', 'z'] as const) {
    const [from, to] = extents[axis];
    if (!Number.isNaN(head[axis])) extents[axis] = [Math.min(from, head[axis]), Math.max(to, head[axis])];
  }
}

/** Reads the plain way, and shares nothing with the slicer's own reader. Knows the flavours that feed by E or A. */
export function readGcodeFacts(gcode: string): GcodeFacts {
  const temperatures = (commands: string) => [
    ...new Set(
      [...gcode.matchAll(new RegExp(`^(?:${commands}) S([1-9][\\d.]*)`, 'gm'))].map(([, heat]) => Number(heat)),
    ),
  ];
  const facts: GcodeFacts = {
    layers: gcode.match(/^;LAYER:/gm)?.length ?? 0,
    filament: 0,
    header: {
      seconds: Number(/^;TIME:(\d+)/m.exec(gcode)?.[1]),
      filament: Number(/^;Filament used: ([\d.]+)m/m.exec(gcode)?.[1]) * 1000,
    },
    extruded: noExtents(),
    moved: noExtents(),
    nozzle: temperatures('M104|M109'),
    bed: temperatures('M140|M190'),
  };
  let head = { x: NaN, y: NaN, z: NaN };
  let [feeder, isRelative, isInLayer] = [0, false, false];
  for (const line of gcode.split('\n')) {
    if (/^;(LAYER|TIME_ELAPSED):/.test(line)) isInLayer = line.startsWith(';LAYER');
    const [command, ...words] = line.split(';')[0].trim().split(' ');
    const word: Record<string, number | undefined> = Object.fromEntries(words.map((text) => [text[0], +text.slice(1)]));
    const feed = word['E'] ?? word['A'];
    if (command === 'M82' || command === 'M83') isRelative = command === 'M83';
    if (command === 'G92') feeder = feed ?? feeder;
    if (command !== 'G0' && command !== 'G1') continue;
    const fed = feed === undefined ? 0 : feed - (isRelative ? 0 : feeder);
    feeder += fed;
    if (!isInLayer) continue;
    const start = head;
    head = { x: word['X'] ?? head.x, y: word['Y'] ?? head.y, z: word['Z'] ?? head.z };
    stretch(facts.moved, head);
    if (fed <= 0 || word['X'] === undefined) continue;
    facts.filament += fed;
    for (const end of [start, head]) stretch(facts.extruded, end);
  }
  return facts;
}

/** How far a figure lies from the expected one, as a share of that. */
export const deviation = (figure: number, expected: number) => Math.abs(figure / expected - 1);
