import { Services } from '../../core/services';
import type { Condition, Predicate } from './codeService';

const CONSTANT = /^(always|never|true|false)$/;

/** A text that names no service or variable itself is an expression on the UI context. */
function isContextExpression(text: string): boolean {
  return text.indexOf('/') < 1 && !/\b(with|for) /.test(text) && text.indexOf(' do ') < 4;
}

/** Compiles a condition of commands, toolbars and their reasons; one left out counts as `otherwise`. */
export function compileUICondition(condition: Condition, otherwise: boolean): Predicate {
  if (condition === undefined || condition === null || condition === '') return () => otherwise;
  if (typeof condition !== 'string') return Services.codeService.resolveFunction(condition);
  const text = condition.trim();
  if (CONSTANT.test(text)) return () => text === 'always' || text === 'true';
  return Services.codeService.resolveFunction(isContextExpression(text) ? `with uiContext do ${text}` : text);
}
