/*
 * Keeps one delegate for each event name, created by the first `on`. Until then `off` and `emit`
 * do nothing for that name; afterwards `emit` passes its value to that delegate.
 */
import { Delegate } from '../core/delegate';

/** Named events that carry one value each. */
export class Emitter<Events> {
  readonly #listeners: { [Name in keyof Events]?: Delegate<[Events[Name]], void> } = {};

  on<Name extends keyof Events>(name: Name, listener: (value: Events[Name]) => void): void {
    this.#listeners[name] ??= new Delegate();
    this.#listeners[name].add(listener);
  }

  off<Name extends keyof Events>(name: Name, listener: (value: Events[Name]) => void): void {
    this.#listeners[name]?.remove(listener);
  }

  emit<Name extends keyof Events>(name: Name, value: Events[Name]): void {
    this.#listeners[name]?.call(undefined, value);
  }
}
