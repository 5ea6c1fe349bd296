import { isCallable } from '../../core/namespace';
import { Services } from '../../core/services';
import { findConstant, resolveFunction } from '../code/codeReferences';
import type {
  Condition,
  ConditionResolver,
  Predicate,
  Tooltip,
  TooltipCollection,
  TooltipDefinition,
} from '../code/codeService';
import type { HintInfo, HintSeverity } from './hintsManager';

export function compileCondition(condition: Condition): Predicate {
  if (condition === undefined || condition === null || condition === '') return () => false;
  const constant = findConstant(condition);
  if (constant) return constant;
  if (isCallable(condition)) return condition as unknown as Predicate;
  if (typeof condition !== 'string') throw new Error(`Unsupported type of condition: ${String(condition)}`);
  if (/^(with|for) /.test(condition) && condition.includes(' do ')) return resolveFunction(condition);
  return Services.Expressions.compile(condition);
}

/** A message that applies only under its condition. */
export class ConditionalTooltip implements Tooltip {
  readonly #id: string | number;
  readonly #condition: Predicate | undefined;
  readonly #generator: (context: unknown) => string;
  readonly #severity: HintSeverity;

  constructor(
    id: string | number,
    condition: Predicate | undefined,
    generator: (context: unknown) => string,
    severity: HintSeverity = 'info',
  ) {
    this.#id = id;
    this.#condition = condition;
    this.#generator = generator;
    this.#severity = severity;
  }

  id(): string | number {
    return this.#id;
  }

  checkVisibility(context: unknown): boolean {
    return this.#condition ? Boolean(this.#condition(context)) : true;
  }

  generateText(context: unknown): string {
    return this.#generator(context);
  }

  generateHint(context: unknown, severity?: HintSeverity): HintInfo {
    return Services.hintsManager.makeHintInfo(this.generateText(context), severity ?? this.#severity);
  }
}

export function compileTooltip(
  id: string | number,
  definition: TooltipDefinition,
  resolver: ConditionResolver = (condition) => resolveFunction(condition ?? false),
): Tooltip {
  const { createTextFactory } = Services.localizationService;
  if (definition && typeof definition === 'string') {
    return new ConditionalTooltip(id, undefined, createTextFactory(definition));
  }
  if (typeof definition !== 'object' || definition === null) throw new Error(`Unable to compile tooltip ${id}`);
  const { when, template, text, generator, type, severity } = definition;
  if (!template && !text && !generator) throw new Error(`Unable to compile tooltip ${id}`);
  const source = template ?? text ?? '';
  const generate = generator
    ? (resolveFunction(generator) as (context: unknown) => string)
    : createTextFactory(source as Parameters<typeof createTextFactory>[0]);
  const condition = 'when' in definition ? (findConstant(when) ?? resolver(when)) : undefined;
  return new ConditionalTooltip(id, condition, generate, type ?? severity ?? 'info');
}

export function compileTooltipsCollection(collection: TooltipCollection, resolver?: ConditionResolver): Tooltip[] {
  if (Array.isArray(collection)) {
    return collection.map((definition: TooltipDefinition, index) => compileTooltip(index, definition, resolver));
  }
  const entries = Object.entries(collection ?? {}).filter(([, definition]) => definition);
  return entries.map(([id, definition]) => compileTooltip(id, definition, resolver));
}

export function compileTooltipsCollectionToFactory(
  collection: TooltipCollection,
  resolver?: ConditionResolver,
): () => HintInfo | '' {
  const tooltips = compileTooltipsCollection(collection, resolver);
  return () => {
    const context = Services.uiContext;
    return tooltips.find((tooltip) => tooltip.checkVisibility(context))?.generateHint(context) ?? '';
  };
}
