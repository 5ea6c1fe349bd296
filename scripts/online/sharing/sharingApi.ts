import { isRecord } from '../../../kernel/base/isRecord';
import { Services } from '../../core/services';
import { toSegment } from './addressKeys';

/** Every request carries the user's token; of those that change something, only creating an item is repeated. */
const signed = () => ({ auth: Services.authClient });
const repeated = () => ({ auth: Services.authClient, useRetry: true });
const JSON_CONTENT = { 'Content-type': 'application/json' };

export interface SharedObjectRecord {
  uuid: string;
  fileName: '';
  matrix: number[];
  name: string;
  description: string;
  tags: string[];
  imageUrl: string;
  validationType: 'sharedObjects';
}

export interface SharedTutorialRecord {
  name: string;
  description: string;
  stepAmount: number;
  version: number;
  tags: string[];
  fileName: '';
  imageUrl: '';
  validationType: 'sharedTutorials';
  unlisted: 'yes';
  difficulty: string;
  usedTools: Record<string, string>;
}

function addressOf(pieces: TemplateStringsArray, ...ids: string[]): string {
  const segments = ids.map((id) => {
    const segment = toSegment(id);
    if (segment === undefined) throw new Error(`"${id}" names no shared item.`);
    return segment;
  });
  return Services.referencesManager.resolvePrefixedUrl(String.raw({ raw: pieces }, ...segments));
}

const http = () => Services.HttpService;

function readText(answer: unknown, member: string): string {
  const value = isRecord(answer) ? answer[member] : undefined;
  if (typeof value !== 'string') throw new Error(`The answer of the sharing service has no "${member}".`);
  return value;
}

export const sharingApi = {
  async createObject(data: SharedObjectRecord): Promise<string> {
    return readText(await http().postJSON(addressOf`~api/shared-objects`, { data }, repeated()), 'id');
  },
  uploadObject: (id: string, file: Blob) =>
    http().uploadBlob(addressOf`~api/shared-objects/${id}/uploadObjectFile`, file, signed()),
  deleteObject: (id: string) => http().makeDeleteRequest(addressOf`~api/shared-objects/${id}`, signed()),
  async readObject(id: string): Promise<{ name: string; matrix: number[] }> {
    const record = await http().getJSON(addressOf`~api/api/shared-objects/${id}`, repeated());
    const { name, matrix } = isRecord(record) ? record : {};
    const isMatrix = Array.isArray(matrix) && matrix.length === 16 && matrix.every((value) => Number.isFinite(value));
    if (!isMatrix) throw new Error('The shared object has no place.');
    return { name: typeof name === 'string' ? name : '', matrix };
  },
  downloadObject: (id: string) => http().downloadBlob(addressOf`~api/shared-objects/${id}/file`, signed()),

  async createTutorial(data: SharedTutorialRecord): Promise<string> {
    return readText(await http().postJSON(addressOf`~api/shared-items/createItem`, { data }, repeated()), 'id');
  },
  async uploadPicture(id: string, referenceImage: unknown): Promise<string> {
    return String(
      await http().putJSON(addressOf`~api/my-tutorials/${id}/reference-image`, { referenceImage }, signed()),
    );
  },
  async uploadCarriedObject(id: string, file: Blob): Promise<string> {
    return String(await http().uploadBlob(addressOf`~api/my-tutorials/${id}/object`, file, signed()));
  },
  async publishTutorial(tutorialId: string, data: string, image: string): Promise<void> {
    const answer = await http().postJSON(
      addressOf`~api/shared-items/uploadTutorial`,
      { data, image, tutorialId },
      signed(),
    );
    const updatePackage = { fileName: readText(answer, 'fileName'), imageUrl: readText(answer, 'imageUrl') };
    const request = {
      url: addressOf`~api/shared-items/${tutorialId}`,
      method: 'PATCH',
      headers: JSON_CONTENT,
      body: JSON.stringify({ updatePackage }),
    };
    await http().makeAjaxRequest(request, signed());
  },
  deleteTutorial: (id: string) => http().makeDeleteRequest(addressOf`~api/my-tutorials/${id}`, signed()),
  async readTutorial(id: string): Promise<{ name: string; text: string }> {
    const record = await http().getJSON(addressOf`~api/shared-items/importItem/${id}`, signed());
    const file = addressOf`~api/shared-items/downloadTutorial/${readText(record, 'fileName')}`;
    const text = await (await http().downloadBlob(file, repeated())).text();
    return { name: readText(record, 'name') || 'New Tutorial', text };
  },
};
