/*
 * Gathers code references, conditions, tooltips, long-running processes, promises and small value
 * helpers into one object. The same object is registered as the service "codeService" and set as
 * Corvane.CodeService, both as effects of importing the module. Nearly all of its work is done by
 * the imported functions; only a few short adapters are written here. The types describe the
 * shapes that references and tooltips may take in configuration, and the two module declarations
 * make both ways of access known to the compiler.
 */
import { delay } from '../../core/delay';
import { Corvane } from '../../core/root';
import { type ServiceMap, type ServiceName, Services } from '../../core/services';
import type { HintInfo, HintSeverity } from '../hints/hintsManager';
import {
  ConditionalTooltip,
  compileCondition,
  compileTooltip,
  compileTooltipsCollection,
  compileTooltipsCollectionToFactory,
} from '../hints/tooltips';
import { startAction } from '../processes/actionTimers';
import {
  beginCancelableProcess,
  CancelableProcessCancelTokenFactory,
  ensureNoActiveProcessOnObject,
  objectProcessingStarted,
  SteppedProcess,
} from '../processes/cancelableProcess';
import {
  cloneDataInChunks,
  copyDataInChunks,
  performLoopInChunks,
  processListInChunks,
  processListInThreads,
  processObjectsAsync,
} from '../processes/listProcessing';
import type { ProcessOperations } from '../processes/processes';
import {
  cancel,
  makeThrottledFunction,
  promisifyApply,
  promisifyCall,
  promisifyError,
  promisifyResult,
  runLater,
  throttleFunction,
} from '../processes/promises';
import { createRandomOperationId, runWithRetry } from '../processes/retries';
import { resolveFunction } from './codeReferences';
import { callSafeScript } from './safeScripts';
import { cropDecimals, cropValueToBounds, differenceOfLists, fastBindToInstance, filterInRange } from './values';

/**
 * All fields are optional to the compiler, yet resolving needs a service or handler and a method,
 * action or operation. Where two names for one thing are given, the one declared first wins.
 */
export interface CodeReferenceRecord {
  service?: string;
  handler?: string;
  method?: string;
  action?: string;
  operation?: string;
  args?: readonly unknown[];
  arguments?: readonly unknown[];
}

/**
 * An operation named as data: "service/method", "with service do expression", "for one, two do expression",
 * an expression on the UI context, several of them joined by ";", a constant word, a record, a list or a function.
 */
export type CodeReference =
  string | boolean | CodeReferenceRecord | readonly CodeReference[] | ((...args: never[]) => unknown);

/**
 * The definition is optional because constant words and functions passed in come back without one.
 */
export type ResolvedReference<Result = unknown> = ((...args: unknown[]) => Result) & { readonly definition?: string };
export type Condition = CodeReference | null | undefined;
/**
 * The answer need not be a boolean, so a caller that wants one has to convert it.
 */
export type Predicate = (context?: unknown) => unknown;
/**
 * Lets a caller of the tooltip functions decide how conditions are read; compileCondition is
 * offered as the default one.
 */
export type ConditionResolver = (condition: Condition) => Predicate;

export type TextDefinition = string | { stringId?: string; [value: string]: unknown };

export type TooltipDefinition =
  | string
  | {
      when?: Condition;
      template?: TextDefinition;
      text?: TextDefinition;
      generator?: CodeReference;
      type?: HintSeverity;
      severity?: HintSeverity;
    };

/** In a list ids are positions; in a map they are the keys. */
export type TooltipCollection = readonly TooltipDefinition[] | { readonly [id: string]: TooltipDefinition };

/** A message that applies only under its condition. */
export interface Tooltip {
  id(): string | number;
  checkVisibility(context: unknown): boolean;
  generateText(context: unknown): string;
  generateHint(context: unknown, severity?: HintSeverity): HintInfo;
}

/**
 * The process, promise and list functions in the object below have no declaration here; their
 * types come from ProcessOperations.
 */
export interface CodeService extends ProcessOperations {
  /** Resolves once and answers the same callable for the same text; plain expressions run on `defaultService`. */
  resolveFunction<Result = unknown>(reference: CodeReference, defaultService?: string): ResolvedReference<Result>;
  /**
   * Hands the text straight to the expression compiler. Unlike resolveFunction it knows no
   * constant words, no "service/method" form and no default service, and the callable must be
   * given what it works on.
   */
  parseExpression(expression: string): ResolvedReference;
  compileCondition(condition: Condition): Predicate;
  defaultConditionResolver(condition: Condition): Predicate;
  compileTooltip(id: string | number, definition: TooltipDefinition, resolver?: ConditionResolver): Tooltip;
  compileTooltipsCollection(collection: TooltipCollection, resolver?: ConditionResolver): Tooltip[];
  /** Answers the hint of the first tooltip that applies now, or an empty text. */
  compileTooltipsCollectionToFactory(collection: TooltipCollection, resolver?: ConditionResolver): () => HintInfo | '';
  readonly Tooltip: new (
    id: string | number,
    condition: Predicate | undefined,
    generator: (context: unknown) => string,
    severity?: HintSeverity,
  ) => Tooltip;
  /** Runs a script with the page's own rights: never hand it stored, shared or downloaded text. */
  callSafeScript(script: string, variables?: Record<string, unknown>): unknown;
  /**
   * Takes names and a callback either as separate arguments or as one array.
   */
  useServices(...namesAndCallback: unknown[]): unknown;
  /**
   * A name is looked up among the services, while an object is taken to be the service and comes
   * back unchanged.
   */
  resolveServiceIfName<Name extends ServiceName>(service: Name): ServiceMap[Name];
  resolveServiceIfName<Service extends object>(service: Service): Service;
  cropDecimals(value: number, digits: number): number;
  /** Equal bounds mean that there are none. */
  cropValueToBounds(value: number | string, min: number, max: number, digits: number): number;
  arrays_difference<Item>(one: readonly Item[], other: readonly Item[]): Item[];
  filterInRange<Item>(items: readonly Item[], range: { min?: number; max?: number; key?: keyof Item }): Item[];
  /**
   * Every call makes a new symbol, even for the same name, so the caller must keep the result to
   * reach the property again.
   */
  makePropertyRef(name: string): symbol;
  fastBindToInstance<Args extends unknown[], Result>(
    call: (...args: Args) => Result,
    instance: unknown,
  ): (...args: Args) => Result;
  /**
   * The leading arguments come before those of the later call: with 1 bound, a call with 2 passes
   * 1 and 2.
   */
  preBindArguments<Result>(
    call: (...args: never[]) => Result,
    instance: unknown,
    ...leading: unknown[]
  ): (...args: unknown[]) => Result;
  createEmptyObject(): Record<string, unknown>;
  doNothing(): void;
}

/**
 * Adds to the types only; the value comes from the factory registered at the end.
 */
declare module '../../core/services' {
  interface ServiceMap {
    codeService: CodeService;
  }
}

/**
 * Without this the assignment to Corvane at the end would not compile.
 */
declare module '../../core/root' {
  interface RootMembers {
    CodeService: CodeService;
  }
}

/**
 * Members that carry the name of an imported function are that function itself. A few are offered
 * under a second name, such as delay, which is also promisifyDelay, and both names behave alike.
 */
const codeService: CodeService = {
  resolveFunction: resolveFunction as CodeService['resolveFunction'],
  // Services.Expressions is reached inside the function, so it is needed when the call is made and
  // not while this module loads.
  parseExpression: (expression) => Services.Expressions.compile(expression),
  compileCondition,
  defaultConditionResolver: compileCondition,
  compileTooltip,
  compileTooltipsCollection,
  compileTooltipsCollectionToFactory,
  Tooltip: ConditionalTooltip,
  callSafeScript,
  // A single argument is passed on as it is, several are packed into an array, so useServices("a",
  // run) and useServices(["a", run]) reach Services.use in the same form.
  useServices: (...parts) =>
    Services.use((parts.length === 1 ? parts[0] : parts) as Parameters<typeof Services.use>[0]),
  // Only strings are looked up. The cast covers both declared overloads, which one implementation
  // cannot satisfy by inference.
  resolveServiceIfName: (service: unknown) =>
    (typeof service === 'string' ? Services.getService(service as ServiceName) : service) as never,
  cropDecimals,
  cropValueToBounds,
  arrays_difference: differenceOfLists,
  filterInRange,
  makePropertyRef: (name) => Symbol(name),
  fastBindToInstance,
  // Function.prototype.bind fixes both this and the leading arguments, so a later call cannot
  // change the instance.
  preBindArguments: (call, instance, ...leading) => call.bind(instance, ...(leading as never[])) as never,
  // A new object each time, so callers never share one. It is an ordinary object and inherits from
  // Object.prototype.
  createEmptyObject: () => ({}),
  doNothing: () => {},

  CancelableProcess: SteppedProcess,
  CancelableProcessCancelToken: CancelableProcessCancelTokenFactory,
  beginCancelableProcess,
  ensureNoActiveProcessOnObject,
  objectProcessingStarted,
  startAction,
  promisifyResult,
  promisifyApply,
  promisifyCall,
  promisifyCallAsync: promisifyCall,
  promisifyError,
  promisifyDelay: delay,
  delay,
  runLater,
  cancel,
  throttleFunction,
  makeThrottledFunction,
  processObjectsAsync,
  performLoopInChunks,
  cloneDataInChunks,
  copyDataInChunks,
  processListInThreads,
  processListInChunks,
  createRandomOperationId,
  runWithRetry,
};

// The factory answers the constant above instead of building a new object, so the service and the
// root member are one and the same, and a change to either is seen through both.
Services.addFactory('codeService', () => codeService);
Corvane.CodeService = codeService;
