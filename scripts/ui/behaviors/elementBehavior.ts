import { isCallable } from '../../core/namespace';
import { type ServiceName, Services } from '../../core/services';
import type { BehaviorContext } from './behaviorsManager';

const ATTACHED = 'behavior-attached';
const CONTEXT_ID = 'data-context-id';

/** A definition as the manager calls it, whatever services it names. */
export interface LooseDefinition {
  dependencies?: readonly ServiceName[];
  initialize?(...services: unknown[]): void;
  attach?(element: HTMLElement, ...servicesAndContext: unknown[]): void;
  detach?(element: HTMLElement, ...servicesAndContext: unknown[]): void;
  /** The services by name, there from the first attachment on. */
  services?: Record<string, unknown>;
}

const contexts = new Map<string, BehaviorContext>();
let contextsCount = 0;

function findContext(element: Element): BehaviorContext {
  const known = contexts.get(element.getAttribute(CONTEXT_ID) ?? '');
  if (known) return known;
  const context = { $contextId: `behavior_contexts_${contextsCount++}` };
  contexts.set(context.$contextId, context);
  element.setAttribute(CONTEXT_ID, context.$contextId);
  return context;
}

function dropContext(element: Element): void {
  contexts.delete(element.getAttribute(CONTEXT_ID) ?? '');
  element.removeAttribute(CONTEXT_ID);
}

export function isAttached(element: Element): boolean {
  return element.classList.contains(ATTACHED);
}

/** One registered behaviour with its services, which are looked up once. */
export class UIElementBehavior {
  readonly name: string;
  readonly #definition: LooseDefinition;
  #services: unknown[] | undefined;

  constructor(name: string, definition: LooseDefinition) {
    this.name = name;
    this.#definition = definition;
  }

  ensureForInitialization(): unknown[] {
    if (!this.#services) {
      const services = this.resolveServices();
      this.#call('initialize', services);
      this.#services = services;
    }
    return this.#services;
  }

  resolveServices(): unknown[] {
    const byName: Record<string, unknown> = {};
    for (const name of this.#definition.dependencies ?? []) {
      if (!Services.exists(name)) throw new Error(`Service ${name} not found for behavior ${this.name}`);
      byName[name] = Services.getService(name);
    }
    this.#definition.services = byName;
    return Object.values(byName);
  }

  attach(element: Element): void {
    if (isAttached(element)) return;
    const services = this.ensureForInitialization();
    this.#call('attach', [element, ...services, findContext(element)]);
    element.classList.add(ATTACHED);
  }

  detach(element: Element): void {
    if (!isAttached(element)) return;
    const services = this.ensureForInitialization();
    this.#call('detach', [element, ...services, findContext(element)]);
    element.classList.remove(ATTACHED);
    dropContext(element);
  }

  isNameThis(name: string): boolean {
    return name === this.name;
  }

  #call(operation: 'initialize' | 'attach' | 'detach', args: unknown[]): void {
    const action = this.#definition[operation];
    if (isCallable(action)) Reflect.apply(action, this.#definition, args);
  }
}
