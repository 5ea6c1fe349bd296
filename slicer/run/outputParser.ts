const WARNING_TAG = '[WARNING]';

const debugLine = (pattern: string) => new RegExp(`^\\[DEBUG\\] ${pattern}$`);
const COUNT = '(\\d+) of (\\d+)';
const same = (line: string) => line.slice('[DEBUG] '.length);

const MESSAGES: [RegExp, (line: string, n: string, m: string) => string][] = [
  [debugLine(`Processing insets for layer ${COUNT}`), same],
  [debugLine(`Processing skins and infill layer ${COUNT}`), same],
  [debugLine(`GcodeWriter processing layer ${COUNT}`), (_, n, m) => `Generating GCode for layer ${n} of ${m}`],
  [
    debugLine(`Sending layer data for layer ${COUNT}.`),
    (_, n, m) => `Making 3D preview for layer ${Number(m) - Number(n)} of ${m}`,
  ],
  [debugLine(`Slicing object ${COUNT}`), same],
  [debugLine('Processing (?:ooze shield|draft shield|gaps|gradual support)'), same],
  [debugLine('Meshes post-processing'), same],
];

export interface LogListener {
  warning?(text: string): void;
  status?(text: string): void;
}

/** Turns the engine's log into warnings and short status texts. */
export class OutputParser {
  constructor(readonly slicer: { delegate: LogListener | undefined }) {}

  print(line: string): void {
    this.parse(line);
  }

  printErr(line: string): void {
    this.parse(line);
  }

  parse(line: string): void {
    const { delegate } = this.slicer;
    if (line.startsWith(WARNING_TAG)) {
      delegate?.warning?.(line.slice(WARNING_TAG.length + 1));
      return;
    }
    for (const [pattern, describe] of MESSAGES) {
      const match = pattern.exec(line);
      if (!match) continue;
      delegate?.status?.(describe(line, match[1], match[2]));
      return;
    }
  }
}
