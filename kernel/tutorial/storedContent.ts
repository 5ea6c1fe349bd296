/*
 * Turns parts of parsed tutorial content into typed values. What a tutorial cannot do without
 * throws an error naming the missing part, while what is optional falls back to a default.
 */
import { isRecord } from '../base/isRecord';
import { readText } from '../base/readText';
import type { TutorialStep } from './steps';
import { makeDefaultWorkspace, type TutorialWorkspace } from './tutorial';

export function readRecord(value: unknown, what: string): Record<string, unknown> {
  if (!isRecord(value)) throw new Error(`The tutorial is damaged: ${what} is missing.`);
  return value;
}

export function readList(value: unknown, what: string): unknown[] {
  if (!Array.isArray(value)) throw new Error(`The tutorial is damaged: ${what} is missing.`);
  return value;
}

/**
 * Only absent settings get the default grid.
 */
export function readWorkspace(value: unknown): TutorialWorkspace {
  if (value === undefined) return makeDefaultWorkspace();
  const settings = readRecord(value, 'the grid');
  // The numbers come after the spread so that they replace sizes stored as text.
  return { ...settings, size: Number(settings.size), step: Number(settings.step) };
}

/**
 * Missing step data throws, but a selection without its list of objects merely becomes null.
 */
export function readStep({ type, stepData, selection }: Record<string, unknown>): TutorialStep {
  return {
    type: readText(type),
    stepData: readRecord(stepData, 'the data of a step'),
    selection:
      isRecord(selection) && Array.isArray(selection.selectedObjects)
        ? { ...selection, selectedObjects: selection.selectedObjects.map(String) }
        : null,
  };
}
