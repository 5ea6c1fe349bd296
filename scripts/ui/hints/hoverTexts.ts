import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { TooltipCollection } from '../code/codeService';
import type { HintInfo, HoverTextReference } from './hintsManager';
import { compileTooltipsCollectionToFactory } from './tooltips';

type HoverTextRecord = Exclude<HoverTextReference, string | readonly unknown[] | null | undefined> &
  Record<string, unknown>;

/** Texts are looked up at each call, so they follow a change of dictionary. */
export function compileHoverTextFactory(
  reference: HoverTextReference,
  defaultState = 'hover',
): () => string | HintInfo {
  if (reference === undefined || reference === null) return () => '';
  if (Array.isArray(reference)) return compileTooltipsCollectionToFactory(reference as TooltipCollection);
  if (typeof reference !== 'string') return compileRecord(reference as HoverTextRecord);
  if (reference.indexOf('/') > 0) {
    const [toolTypeId, toolId] = reference.split('/');
    return compileRecord({ toolTypeId, toolId, helpMessage: defaultState });
  }
  if (reference.indexOf(':') > 0) return compileRecord({ featureId: reference, helpMessage: 'hover' });
  return () => reference;
}

function compileRecord(record: HoverTextRecord): () => string {
  const { stringId, templateId, helpMessage, fallbackMessage } = record;
  const fill = (key: string) => Services.localizationService.tryResolveTemplateString(key, record);
  if (typeof stringId === 'string') {
    return record['resolveTemplate'] === true ? () => fill(stringId) : () => text(stringId);
  }
  if (typeof templateId === 'string') return () => fill(templateId);
  if (typeof helpMessage !== 'string') throw invalidReference(record);
  const base = `${findHelpOwner(record)}/helpMessages/`;
  return () => text(base + helpMessage) || (fallbackMessage ? text(base + String(fallbackMessage)) : '');
}

function findHelpOwner(record: HoverTextRecord): string {
  const { toolTypeId, toolId, featureId } = record;
  if (typeof toolTypeId === 'string' || typeof toolId === 'string') return `tools:${toolTypeId}:${toolId}`;
  if (typeof featureId === 'string') return featureId;
  throw invalidReference(record);
}

function invalidReference(record: HoverTextRecord): Error {
  return new Error(`Invalid feature hovering message reference ${JSON.stringify(record)}`);
}
