import { isRecord } from '../outsideValues';
import type { SharedDescription } from './sharedItems';

const PICTURE = /^data:image\/(png|jpeg);base64,[\w+/=]+$/;
const LONGEST_TEXT = 10_000;
const MOST_TAGS = 100;

const refuse = (what: string): never => {
  throw Object.assign(new Error(`What was sent has no proper ${what}.`), { status: 400 });
};

function readText(value: unknown, what: string): string {
  return typeof value === 'string' && value.length <= LONGEST_TEXT ? value : refuse(what);
}

const readTexts = (value: unknown, what: string): string[] =>
  Array.isArray(value) && value.length <= MOST_TAGS ? value.map((one) => readText(one, what)) : refuse(what);

export function readPicture(value: unknown): string {
  return typeof value === 'string' && PICTURE.test(value) ? value : refuse('picture');
}

/** A picture that a step loads may be of any kind that browsers show. */
export function readPictureBytes(value: unknown): Buffer {
  const [, content] = (typeof value === 'string' && /^data:image\/[\w.+-]+;base64,([\w+/=]+)$/.exec(value)) || [];
  return Buffer.from(content ?? refuse('picture'), 'base64');
}

const readData = (body: unknown): Record<string, unknown> =>
  isRecord(body) && isRecord(body['data']) ? body['data'] : refuse('record');

export function readObjectDescription(body: unknown): SharedDescription {
  const { name, description, tags, imageUrl, matrix } = readData(body);
  const isMatrix = Array.isArray(matrix) && matrix.length === 16 && matrix.every((value) => Number.isFinite(value));
  return {
    name: readText(name, 'name'),
    description: readText(description, 'description'),
    tags: readTexts(tags, 'tags'),
    imageUrl: readPicture(imageUrl),
    matrix: isMatrix ? matrix : refuse('matrix'),
  };
}

export function readTutorialDescription(body: unknown): SharedDescription {
  const { name, description, tags, version, difficulty, stepAmount, usedTools } = readData(body);
  return {
    name: readText(name, 'name'),
    description: readText(description, 'description'),
    tags: readTexts(tags, 'tags'),
    imageUrl: '',
    version: typeof version === 'number' || typeof version === 'string' ? version : refuse('version'),
    difficulty: readText(difficulty, 'difficulty'),
    stepAmount: Number.isInteger(stepAmount) ? Number(stepAmount) : refuse('number of steps'),
    usedTools: isRecord(usedTools) ? readTexts(Object.values(usedTools), 'list of tools') : refuse('list of tools'),
  };
}
