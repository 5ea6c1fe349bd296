import { Delegate } from '../core/delegate';
import { Services } from '../core/services';

/** On, off or not set; the same three values for the whole page. */
export interface FlagStatus {
  readonly id: 'on' | 'off' | 'notSet';
  readonly value: boolean | null;
  readonly isOn: boolean;
  readonly isOff: boolean;
  readonly isNotSet: boolean;
}

/** Every form in which a status may be given. */
type FlagStatusLike = FlagStatus | boolean | string | null | undefined;
type FlagCallback = (status: FlagStatus, name: string) => void;

export interface ApplicationFlag {
  readonly name: string;
  getStatus(): FlagStatus;
  isOn(): boolean;
  isOff(): boolean;
  isNotSet(): boolean;
  setStatus(status: FlagStatusLike): this;
  on(): this;
  off(): this;
  clear(): this;
  /** Calls back at once with the status as it is; answers the function that unsubscribes. */
  subscribe(callback: FlagCallback): () => void;
  unsubscribe(callback: FlagCallback): void;
}

/** Named states that unrelated parts of the interface share without knowing each other. */
interface FlagsManager {
  readonly flags: Readonly<Record<string, ApplicationFlag>>;
  addFlag(name: string, status?: FlagStatusLike, replace?: boolean): ApplicationFlag;
  removeFlag(name: string): void;
  getFlag(name: string): ApplicationFlag;
  isFlagExists(name: string): boolean;
  getFlagState(name: string): FlagStatus;
  /** Lenient: a flag that nobody added is not on. */
  isFlagOn(name: string, lenient?: boolean): boolean;
  isFlagOff(name: string): boolean;
  isFlagNotSet(name: string): boolean;
  setFlagState(name: string, status: FlagStatusLike): ApplicationFlag;
  setFlagOn(name: string): ApplicationFlag;
  setFlagOff(name: string): ApplicationFlag;
  clearFlag(name: string): ApplicationFlag;
  subscribeForFlagChanges(name: string, callback: FlagCallback): () => void;
  unsubscribeFromFlagChanges(name: string, callback: FlagCallback): void;
}

declare module '../core/services' {
  interface ServiceMap {
    flagsManager: FlagsManager;
  }
}

class Status implements FlagStatus {
  readonly id: FlagStatus['id'];
  readonly value: boolean | null;

  constructor(id: FlagStatus['id'], value: boolean | null) {
    this.id = id;
    this.value = value;
  }

  get isOn(): boolean {
    return this.value === true;
  }

  get isOff(): boolean {
    return this.value === false;
  }

  get isNotSet(): boolean {
    return this.value === null;
  }

  toString(): string {
    return this.id;
  }
}

const FlagStatuses = {
  on: new Status('on', true),
  off: new Status('off', false),
  notSet: new Status('notSet', null),
} as const;

const STATUSES = new Map<unknown, FlagStatus>([
  ...['on', 'ON', true, 'true'].map((form) => [form, FlagStatuses.on] as const),
  ...['off', 'OFF', false, 'false'].map((form) => [form, FlagStatuses.off] as const),
]);

/** Whatever is no known form means that the flag is not set. */
function readStatus(status: FlagStatusLike): FlagStatus {
  return status instanceof Status ? status : (STATUSES.get(status) ?? FlagStatuses.notSet);
}

class Flag implements ApplicationFlag {
  readonly name: string;
  readonly #callbacks = new Delegate<[FlagStatus, string]>();
  #status: FlagStatus;

  constructor(name: string, status: FlagStatusLike) {
    this.name = name;
    this.#status = readStatus(status);
  }

  getStatus(): FlagStatus {
    return this.#status;
  }

  isOn(): boolean {
    return this.#status.isOn;
  }

  isOff(): boolean {
    return this.#status.isOff;
  }

  isNotSet(): boolean {
    return this.#status.isNotSet;
  }

  setStatus(status: FlagStatusLike): this {
    const next = readStatus(status);
    if (next === this.#status) return this;
    this.#status = next;
    this.#callbacks.call(this, next, this.name);
    return this;
  }

  on(): this {
    return this.setStatus(FlagStatuses.on);
  }

  off(): this {
    return this.setStatus(FlagStatuses.off);
  }

  clear(): this {
    return this.setStatus(FlagStatuses.notSet);
  }

  subscribe(callback: FlagCallback): () => void {
    if (!this.#callbacks.has(callback)) {
      this.#callbacks.add(callback);
      callback(this.#status, this.name);
    }
    return () => this.unsubscribe(callback);
  }

  unsubscribe(callback: FlagCallback): void {
    this.#callbacks.remove(callback);
  }
}

function createFlagsManager(): FlagsManager {
  const registry = new Map<string, ApplicationFlag>();
  const flags: Record<string, ApplicationFlag> = {};

  function getFlag(name: string): ApplicationFlag {
    const flag = registry.get(name);
    if (!flag) throw new Error(`No applicaton flag was registered: ${name}`);
    return flag;
  }

  return {
    flags,
    addFlag(name, status, replace) {
      const existing = registry.get(name);
      if (existing && !replace) throw new Error(`flag ${name}already exists`);
      if (existing) return existing.setStatus(status);
      const flag = new Flag(name, status);
      registry.set(name, flag);
      Object.defineProperty(flags, name, { configurable: true, enumerable: true, get: () => registry.get(name) });
      return flag;
    },
    removeFlag: (name) => void registry.delete(name),
    getFlag,
    isFlagExists: (name) => registry.has(name),
    getFlagState: (name) => getFlag(name).getStatus(),
    isFlagOn: (name, lenient) => (lenient && !registry.has(name) ? false : getFlag(name).isOn()),
    isFlagOff: (name) => getFlag(name).isOff(),
    isFlagNotSet: (name) => getFlag(name).isNotSet(),
    setFlagState: (name, status) => getFlag(name).setStatus(status),
    setFlagOn: (name) => getFlag(name).on(),
    setFlagOff: (name) => getFlag(name).off(),
    clearFlag: (name) => getFlag(name).clear(),
    subscribeForFlagChanges: (name, callback) => getFlag(name).subscribe(callback),
    unsubscribeFromFlagChanges: (name, callback) => getFlag(name).unsubscribe(callback),
  };
}

Services.addFactory('flagsManager', createFlagsManager);
