/** On, off or not set; the same three values for the whole page. */
export interface FlagStatus {
  readonly id: 'on' | 'off' | 'notSet';
  readonly value: boolean | null;
  readonly isOn: boolean;
  readonly isOff: boolean;
  readonly isNotSet: boolean;
}

/** Every form in which a status may be given. */
export type FlagStatusLike = FlagStatus | boolean | string | null | undefined;
export type FlagCallback = (status: FlagStatus, name: string) => void;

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
export interface FlagsManager {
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
