import { storeText } from '../core/localStore';
import { fillInCarPaint } from './carPaints';
import type { RenderMaterialProps, RenderSettings } from './contracts';

const ENTRY = 'backendRenderer.settings';

export interface StoredSettings extends RenderSettings {
  /** By the material's uuid. */
  materials: Record<string, Partial<RenderMaterialProps>>;
}

type StoredRecord = Partial<StoredSettings> & Record<string, unknown>;

function read(): StoredRecord {
  try {
    return { materials: {}, ...JSON.parse(localStorage.getItem(ENTRY) ?? '{}') };
  } catch (error) {
    globalThis.reportAppError(error);
    return { materials: {} };
  }
}

const write = (record: object) => storeText(ENTRY, JSON.stringify(record));

/** The render's settings in this browser. It keeps nothing itself, so that two of them see each other's changes. */
export class Storage {
  constructor() {
    const record = read();
    const background: unknown = record.transparent_background;
    if (typeof background === 'boolean') record.transparent_background = background ? 'transparent' : 'original';
    write(fillInCarPaint<Record<string, unknown>>(record));
  }

  /** What is missing is stored first. */
  get<Key extends keyof StoredSettings>(key: Key, fallback: StoredSettings[Key]): StoredSettings[Key] {
    const stored: Partial<StoredSettings> = read();
    const value = stored[key];
    if (value !== undefined && value !== null) return value;
    this.set(key, fallback);
    return fallback;
  }

  set<Key extends keyof StoredSettings>(key: Key, value: StoredSettings[Key]): void {
    write({ ...read(), [key]: value });
  }
}
