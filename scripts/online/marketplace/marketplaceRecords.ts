import { isRecord } from '../../../kernel/base/isRecord';
import { formatOf } from './fileNames';

/** What a model's licence allows, by the names of its entries. */
export interface UserLicense {
  Remix?: unknown;
  CommercialUse?: unknown;
  [permission: string]: unknown;
}

/** A model as the marketplace describes it, of which anything may be missing, with what the editor adds. */
export interface MarketplaceObject {
  [member: string]: unknown;
  userLicense?: UserLicense;
  /** Its designer doesn't want it changed. */
  hide?: boolean;
}

export interface MarketplaceFileEntry {
  name: string;
  downloadUrl: string;
}

/** One page of a list, and how long the whole list is. */
export interface MarketplaceList {
  items: MarketplaceObject[];
  total_count: number;
}

/** The settings that the page needs to reach the marketplace. */
export interface MarketplaceSettings {
  apiRoot: string;
  signInRoot: string;
  apiKey: string;
}

export function readList(answer: unknown): MarketplaceList {
  const { items, total_count } = isRecord(answer) ? answer : {};
  const records = Array.isArray(items) ? items.filter(isRecord) : [];
  return { items: records, total_count: Number(total_count) || records.length };
}

function readLicences({ licenses }: MarketplaceObject): UserLicense {
  const granted: UserLicense = {};
  for (const entry of Array.isArray(licenses) ? licenses : []) {
    if (!isRecord(entry) || !entry.type) continue;
    const words = String(entry.type).split('-');
    granted[words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join('')] = entry.value;
  }
  return granted;
}

export function updateObjectsLicenseInfo(objects: readonly MarketplaceObject[]): void {
  for (const object of objects) {
    object.userLicense = readLicences(object);
    object.hide = !object.userLicense.Remix;
  }
}

export function getObjectDownloadUrl({ files }: MarketplaceObject): MarketplaceFileEntry[] {
  return readList(files).items.flatMap(({ filename, download_url }) => {
    const entry = { name: String(filename ?? ''), downloadUrl: String(download_url ?? '') };
    return formatOf(entry.name) === 'stl' && formatOf(entry.downloadUrl) === 'stl' ? [entry] : [];
  });
}

/** Leaves only what may be changed, in answers that hold their list as "objects". */
export function discardNoRemixObjects<Answer>(answer: Answer): Answer {
  const objects = isRecord(answer) ? answer.objects : undefined;
  if (!isRecord(objects) || !Array.isArray(objects.items)) return answer;
  const allowsRemix = (item: unknown) =>
    isRecord(item) &&
    Array.isArray(item.licenses) &&
    item.licenses.some((licence) => isRecord(licence) && licence.type === 'remix' && licence.value === true);
  const kept = objects.items.filter(allowsRemix);
  if (kept.length < objects.items.length) objects.items = kept;
  return answer;
}
