import type { ServiceMap, ServiceName } from '../core/services';

/** One record per element that has a behaviour. */
export interface BehaviorContext {
  /** Makes the names of event subscribers unique per element. */
  readonly $contextId: string;
  [state: string]: unknown;
}

type Services<Names extends readonly ServiceName[]> = { -readonly [Index in keyof Names]: ServiceMap[Names[Index]] };

/** Code that brings an element to life. What its functions store on the definition is shared by all its elements. */
export interface BehaviorDefinition<Names extends readonly ServiceName[] = readonly ServiceName[]> {
  dependencies?: Names;
  initialize?(...services: Services<Names>): void;
  attach?(element: HTMLElement, ...servicesAndContext: [...Services<Names>, BehaviorContext]): void;
  detach?(element: HTMLElement, ...servicesAndContext: [...Services<Names>, BehaviorContext]): void;
}

export type BehaviorTarget = Element | ArrayLike<Element> | string;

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
}

declare module '../core/services' {
  interface ServiceMap {
    behaviorsManager: BehaviorsManager;
  }
}
