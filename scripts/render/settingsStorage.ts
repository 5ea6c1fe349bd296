import { storeText } from '../core/localStore';
import { fillInCarPaint } from './carPaints';
import type { RenderMaterialProps, RenderSettings } from './contracts';

const ENTRY = 'backendRenderer.settings';
/** About a megabyte of the few that a browser gives. */
const MOST_MATERIALS = 1000;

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

  /** Those of other projects and of hidden objects stay, the latest ones, while there is room. */
  setMaterials(shown: StoredSettings['materials']): void {
    const others = Object.entries(this.get('materials', {})).filter(([uuid]) => !Object.hasOwn(shown, uuid));
    const room = Math.max(0, MOST_MATERIALS - Object.keys(shown).length);
    const kept = others.slice(Math.max(0, others.length - room));
    this.set('materials', { ...Object.fromEntries(kept), ...shown });
  }
}
