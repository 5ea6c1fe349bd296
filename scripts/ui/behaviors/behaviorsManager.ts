import { Delegate } from '../../core/delegate';
import { Corvane } from '../../core/root';
import { type ServiceMap, type ServiceName, Services } from '../../core/services';
import { isAttached, type LooseDefinition, UIElementBehavior } from './elementBehavior';

/** One record per element that has a behaviour. */
export interface BehaviorContext {
  /** Makes the names of event subscribers unique per element. */
  readonly $contextId: string;
  [state: string]: unknown;
}

type Needed<Names extends readonly ServiceName[]> = { -readonly [Index in keyof Names]: ServiceMap[Names[Index]] };

/** Code that brings an element to life. What its functions store on the definition is shared by all its elements. */
export interface BehaviorDefinition<Names extends readonly ServiceName[] = readonly ServiceName[]> {
  dependencies?: Names;
  initialize?(...services: Needed<Names>): void;
  attach?(element: HTMLElement, ...servicesAndContext: [...Needed<Names>, BehaviorContext]): void;
  detach?(element: HTMLElement, ...servicesAndContext: [...Needed<Names>, BehaviorContext]): void;
}

type BehaviorTarget = Element | ArrayLike<Element> | string;

/** Attaches the behaviours that markup names in `ui-behavior`, `data-ui-behavior` or `data-behavior`. */
export interface BehaviorsManager {
  registerBehavior<const Names extends readonly ServiceName[] = []>(
    name: string,
    definition: BehaviorDefinition<Names>,
  ): void;
  /** A behaviour that is not registered yet attaches when it is. */
  attachBehavior(target: BehaviorTarget, name: string): void;
  detachBehavior(target: BehaviorTarget, name: string): void;
  applyBehaviorsToMarkup(root: Element, skipRoot?: boolean): void;
  detachBehaviorsFromMarkup(root: Element, skipRoot?: boolean): void;
  readonly UIElementBehavior: typeof UIElementBehavior;
}

declare module '../../core/services' {
  interface ServiceMap {
    behaviorsManager: BehaviorsManager;
  }
}

declare module '../../core/root' {
  interface RootMembers {
    BehaviorsManager: BehaviorsManager;
  }
}

const ATTRIBUTES = ['ui-behavior', 'data-ui-behavior', 'data-behavior'] as const;
const ANY_BEHAVIOR = ATTRIBUTES.map((name) => `[${name}]`).join();

function readBehaviorName(element: Element): string | undefined {
  return ATTRIBUTES.map((name) => element.getAttribute(name)).find(Boolean) ?? undefined;
}

function findTargets(target: BehaviorTarget): Element[] {
  if (typeof target === 'string') return [...document.querySelectorAll(target)];
  return target instanceof Element ? [target] : Array.from(target);
}

function describeTarget(target: BehaviorTarget): string {
  if (typeof target === 'string') return target;
  const [first] = findTargets(target);
  return first ? `<${first.localName} id="${first.id}" class="${first.className}">` : 'no element';
}

const behaviors = new Map<string, UIElementBehavior>();
const pendingAttachments = new Map<string, Delegate>();

function reportMissing(name: string, target: BehaviorTarget): void {
  const targetText = describeTarget(target);
  const { stack } = new Error(`attachBehavior called with missing behavior ${name} to ${targetText}`);
  globalThis.reportAppWarning(`Missing behavior ${name} requested - ${stack}`, {
    behaviorName: name,
    codeLocation: stack,
    target: targetText,
  });
}

const behaviorsManager: BehaviorsManager = {
  UIElementBehavior,
  registerBehavior(name, definition) {
    if (behaviors.has(name)) throw new Error(`UI element behavior is already registered: ${name}`);
    behaviors.set(name, new UIElementBehavior(name, definition as LooseDefinition));
    const pending = pendingAttachments.get(name);
    pendingAttachments.delete(name);
    try {
      pending?.call(undefined);
    } catch (error) {
      globalThis.reportAppError(error);
    }
  },
  attachBehavior(target, name) {
    const behavior = behaviors.get(name);
    if (behavior) {
      for (const element of findTargets(target)) behavior.attach(element);
      return;
    }
    reportMissing(name, target);
    const pending = pendingAttachments.get(name) ?? new Delegate();
    pendingAttachments.set(name, pending);
    pending.add(() => behaviorsManager.attachBehavior(target, name));
  },
  detachBehavior(target, name) {
    const behavior = behaviors.get(name);
    if (!behavior) throw new Error(`Unknown UI behavior ${name}`);
    for (const element of findTargets(target)) behavior.detach(element);
  },
  applyBehaviorsToMarkup(root, skipRoot) {
    const elements = [...root.querySelectorAll(ANY_BEHAVIOR)];
    for (const element of skipRoot ? elements : [root, ...elements]) {
      const name = readBehaviorName(element);
      if (name && !isAttached(element)) behaviorsManager.attachBehavior(element, name);
    }
  },
  detachBehaviorsFromMarkup(root, skipRoot) {
    const elements = [...root.querySelectorAll(ANY_BEHAVIOR)];
    for (const element of skipRoot ? elements : [...elements, root]) {
      const name = readBehaviorName(element);
      if (name && isAttached(element)) behaviorsManager.detachBehavior(element, name);
    }
  },
};

/** Scripts in markup that was set as text don't run; the same code in a new element does. */
function runScripts(container: Element): void {
  for (const script of container.querySelectorAll('script:not([type]), script[type="module"]')) {
    const running = document.createElement('script');
    for (const { name, value } of script.attributes) running.setAttribute(name, value);
    running.text = script.textContent ?? '';
    script.replaceWith(running);
  }
}

Corvane.addValue('behaviorsManager', behaviorsManager);
Corvane.BehaviorsManager = behaviorsManager;

Services.addFactory('behaviorsManager', () => {
  behaviorsManager.registerBehavior('include', {
    dependencies: ['templatesManager'],
    attach(element, templatesManager) {
      const source = element.dataset['src'] ?? '';
      templatesManager.get(source).then(
        (markup) => {
          element.innerHTML = markup;
          runScripts(element);
          if (element.dataset['applyBehaviors'] === 'true') behaviorsManager.applyBehaviorsToMarkup(element, true);
        },
        // The templates manager has reported it; the element stays as it was.
        () => {},
      );
    },
  });
  return behaviorsManager;
});
