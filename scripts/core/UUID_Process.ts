import { v1 } from 'uuid';

interface PrefixEntry {
  pref: string;
  /** The index that the next id gets. */
  counter: number;
  data: { uuid_custom: string; index: number }[];
}

interface PrefixPages {
  pref: string;
  pageIndexs: { pageNO: number; data: number[] }[];
}

declare global {
  var UUID_Process: typeof IdRegistry;
}

/** The last clock step of a millisecond, so that one millisecond gives one id. */
const LAST_STEP = 9999;
const node = crypto.getRandomValues(new Uint8Array(6));
const [high = 0, low = 0] = crypto.getRandomValues(new Uint8Array(2));
const clockSequence = ((high << 8) | low) & 0x3fff;

/** Time-based ids, grouped by prefix and numbered in each group. */
class IdRegistry {
  indexData: PrefixEntry[] = [];
  prefixArr: string[] = [];
  latestIndex: { pref: string; latestIndex: number; latestUUId: string }[] = [];
  pageStructure: PrefixPages[] = [];

  generate_uuid(): string {
    return v1({ msecs: Date.now(), nsecs: LAST_STEP, node, clockseq: clockSequence });
  }

  checkNewPrefix(prefix: string): boolean {
    return !this.prefixArr.includes(prefix);
  }

  add_prefix(prefix: string): void {
    const uuid = this.generate_uuid();
    if (this.checkNewPrefix(prefix)) {
      this.prefixArr.push(prefix);
      this.indexData.push({ pref: prefix, counter: 0, data: [] });
      this.latestIndex.push({ pref: prefix, latestIndex: 0, latestUUId: uuid });
    }
    const entry = this.getIndexArray(prefix);
    const index = entry.counter++;
    entry.data.push({ uuid_custom: uuid, index });
    Object.assign(this.#latestOf(prefix), { latestIndex: index, latestUUId: uuid });
  }

  getIndexArray(prefix: string): PrefixEntry {
    const entry = this.indexData[this.getIndexOfIndexData(prefix)];
    if (!entry) throw new Error(`No ids were made yet, so there are none for "${prefix}".`);
    return entry;
  }

  deleteID(prefix: string, position: number): void {
    const entry = this.getIndexArray(prefix);
    entry.data.splice(position, 1);
    for (const later of entry.data.slice(position)) later.index--;
    entry.counter = entry.data.length;
    this.#latestOf(prefix).latestIndex = entry.data.length - 1;
  }

  caculatePageStructure(pageSize: number): PrefixPages[] {
    this.pageStructure = this.indexData.map(({ pref, data }) => ({
      pref,
      pageIndexs: Array.from({ length: Math.ceil(data.length / pageSize) }, (_, pageNO) => {
        const start = pageNO * pageSize;
        return { pageNO, data: data.slice(start, start + pageSize).map((_, offset) => start + offset) };
      }),
    }));
    return this.pageStructure;
  }

  getUUID(prefix: string, position: number): string {
    return `${prefix}_${this.getIndexArray(prefix).data[position]?.uuid_custom}_${position}`;
  }

  getAllUUIDs(prefix: string): string {
    const lines = this.getIndexArray(prefix).data.map(
      ({ uuid_custom, index }) => `${prefix}_${uuid_custom}_${index},\n`,
    );
    return `"${prefix}":\n${lines.join('')}`;
  }

  getCounterByPrefix(prefix: string): number {
    return this.getIndexArray(prefix).counter;
  }

  getIndexOfIndexData(prefix: string): number {
    return Math.max(
      0,
      this.indexData.findLastIndex(({ pref }) => pref === prefix),
    );
  }

  getIndexOfLatestIndex(prefix: string): number {
    return Math.max(
      0,
      this.latestIndex.findLastIndex(({ pref }) => pref === prefix),
    );
  }

  #latestOf(prefix: string): { latestIndex: number; latestUUId: string } {
    return this.latestIndex[this.getIndexOfLatestIndex(prefix)] ?? { latestIndex: 0, latestUUId: '' };
  }
}

globalThis.UUID_Process = IdRegistry;
