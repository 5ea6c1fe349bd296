import type { EventRecord, ParameterKind } from './localEventsLog';

/** How one generation of the editor stores its events: 15 lines after version and id. */
interface EventFormat {
  serialize(event: EventRecord): string[];
  deserialize(lines: string[], event: Partial<EventRecord>): Partial<EventRecord>;
}

const LINE_END = '\r\n';
const formats = new Map<number, EventFormat>();

function registerEventFormat(version: number, format: EventFormat): void {
  if (formats.has(version)) throw new Error('Event format already registered');
  formats.set(version, format);
}

export function parameterKindOf(value: unknown): ParameterKind | undefined {
  if (value === undefined) return 'U';
  if (value === null) return 'N';
  if (value instanceof Date) return 't';
  const kinds: Partial<Record<string, ParameterKind>> = { number: 'n', boolean: 'b', string: 's', object: 'j' };
  return kinds[typeof value];
}

function writeParameter({ parameter, parameterType }: EventRecord): string {
  switch (parameterType) {
    case 'U':
    case 'N':
      return '';
    case 'n':
    case 'b':
      return String(parameter);
    case 't':
      return String((parameter as Date).getTime());
    case 's':
    case 'j':
      return JSON.stringify(parameter);
    default:
      throw new Error(`Unable to serialize event parameter of ${typeof parameter}`);
  }
}

function readParameter(kind: string, text: string): Pick<EventRecord, 'parameter' | 'parameterType'> {
  switch (kind) {
    case 'U':
      return { parameter: undefined, parameterType: kind };
    case 'N':
      return { parameter: null, parameterType: kind };
    case 'b':
      return { parameter: text === 'true', parameterType: kind };
    case 'n':
      return { parameter: Number(text), parameterType: kind };
    case 't':
      return { parameter: new Date(Number.parseInt(text, 10)), parameterType: kind };
    case 's':
    case 'j':
      return { parameter: JSON.parse(text), parameterType: kind };
    default:
      return { parameter: text, parameterType: 's' };
  }
}

function parseOr<Instead>(text: string, instead: Instead): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return instead;
  }
}

const readCount = (text: string | undefined) => Number.parseInt(text ?? '', 10) || 0;

/** A break in an object's name would shift the lines behind it. */
const oneLine = (text: string) => text.replace(/[\r\n]+/g, ' ');

registerEventFormat(2, {
  serialize: (event) => [
    String(event.time),
    String(event.seq),
    String(event.usageMinute ?? ''),
    String(event.rep || 0),
    oneLine(event.category),
    oneLine(event.type),
    event.parameterType ?? '',
    writeParameter(event),
    JSON.stringify(event.message),
    oneLine(event.projectId),
    JSON.stringify(event.projectName),
    oneLine(event.approach),
    oneLine(event.target),
    oneLine(event.results),
    JSON.stringify(event.values ?? {}),
  ],
  deserialize(lines, event) {
    const [time, seq, usageMinute, rep, category = '', type = '', kind = '', parameter = '', message = ''] = lines;
    const [projectId = '', projectName = '', approach = '', target = '', results = '', values = ''] = lines.slice(9);
    return Object.assign(event, {
      time: readCount(time),
      seq: readCount(seq),
      usageMinute: readCount(usageMinute) || undefined,
      rep: readCount(rep),
      category,
      type,
      ...readParameter(kind, parameter),
      message: message ? JSON.parse(message) : '',
      projectId,
      projectName: parseOr(projectName, projectName),
      approach,
      target,
      results,
      values: parseOr(values, undefined),
    });
  },
});

export function writeStoredEvent(event: EventRecord): string {
  const format = formats.get(event.v);
  if (!format) throw new Error(`Unsupported event data format: ${event.v}`);
  return [String(event.v), event.sequentialId, ...format.serialize(event)].join(LINE_END);
}

/** Undefined, with a warning that says why, when this editor does not know the format. */
export function readStoredEvent(text: string, key: string, warn: (text: string) => void): EventRecord | undefined {
  const [versionLine = '', sequentialId = '', ...lines] = text.split(LINE_END);
  const version = readCount(versionLine);
  const format = formats.get(version);
  if (version <= 0) warn(`Skipped parsing of local event as in unknown format version ${version} : ${text}`);
  else if (!format) warn(`Unsupported event data format: ${version} for event ${sequentialId} / ${key}`);
  return format?.deserialize(lines, { v: version, sequentialId }) as EventRecord | undefined;
}
