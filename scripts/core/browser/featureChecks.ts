import { logSiteError } from '../reports/siteErrors';
import { detectIndexedDBSupportLevel } from './indexedDbSupport';
import { scanUserAgentCapabilities } from './userAgentScan';

/** What a feature must fulfil: kinds of check with their operands. */
export type RequiredFeatures = Record<string, Record<string, unknown>>;

export interface CheckResult {
  featureId: string;
  checkType: string;
  operand: unknown;
  result: boolean;
}

class FailedCheck extends Error implements CheckResult {
  readonly result = false;

  constructor(
    readonly featureId: string,
    readonly checkType: string,
    readonly operand: unknown,
    readonly reason?: unknown,
  ) {
    super(`Failed feature check: ${featureId}::${checkType}(${operand})`);
  }
}

type Check = (featureId: string, operand: unknown) => boolean | Promise<boolean>;

const WEBGL_CONTEXTS = ['webgl', 'experimental-webgl'];
const webGL = { tested: false, available: false, experimental: false };

/** Whoever has a drawing context anyway saves the check another one. */
export function noteWebGL(experimental: boolean): void {
  Object.assign(webGL, { tested: true, available: true, experimental });
}

/** Asks a canvas on the page itself: some drivers refuse one that is not. */
export function isWebGLAvailable(): boolean {
  if (webGL.tested) return webGL.available;
  webGL.tested = true;
  const canvas = document.createElement('canvas');
  canvas.hidden = true;
  document.body.append(canvas);
  const granted = WEBGL_CONTEXTS.find((type) => canvas.getContext(type));
  canvas.remove();
  webGL.available = granted !== undefined;
  webGL.experimental = granted?.includes('experiment') ?? false;
  if (!granted) {
    logSiteError(new Error('Unable to obtain the desired context of type any types of known webgl contexts '));
  }
  return webGL.available;
}

function findValue(path: string): unknown {
  let value: unknown = globalThis;
  for (const name of path.split(/[.[\]]/).filter(Boolean)) {
    if (value === undefined || value === null) return undefined;
    value = Reflect.get(Object(value), name);
  }
  return value;
}

function succeeds(attempt: () => unknown): boolean {
  try {
    attempt();
    return true;
  } catch {
    return false;
  }
}

function compiles(parameters: string[], source: string, args: unknown[] = []): unknown {
  // The texts come with the page itself, from its own scenario.
  return new Function(...parameters, source)(...args);
}

const CHECKS: Record<string, Check> = {
  exists: (path, operand) => (findValue(path) !== undefined && findValue(path) !== null) === operand,

  canCreate: (path, operand) => succeeds(() => Reflect.construct(findValue(path) as () => void, [])) === operand,

  type(path, operand) {
    const value = findValue(path);
    if (value === undefined || value === null) logSiteError(`Unable resolve expression: ${path}`);
    else if (typeof value !== operand) {
      logSiteError(
        `Implementation of ${path} does not follow W3C standards: expected it ot be ${operand} but ${typeof value} was provided`,
      );
    }
    return typeof value === operand;
  },

  tryCompile(_, source) {
    try {
      compiles(['window', 'Window', 'Math'], String(source), [{}, {}, Math]);
      return true;
    } catch (error) {
      logSiteError(error);
      return false;
    }
  },

  tryCreateElementAndGetContext(tagName, type) {
    const element = document.createElement(tagName);
    return element instanceof HTMLCanvasElement && element.getContext(String(type)) !== null;
  },

  isWebGLAvailable: (_, operand) => isWebGLAvailable() === operand,

  async isIndexedDbAvailable(_, operand) {
    const support = await detectIndexedDBSupportLevel();
    console.debug(`IndexedDB aspects: ${JSON.stringify(support.listAspects())}`);
    return support.isAvailable() === operand;
  },

  browserIs(_, operand) {
    const { engine } = scanUserAgentCapabilities(navigator.userAgent).getBrowserVersion();
    const matches = [operand].flat().some((name) => String(name).toLowerCase() === engine);
    if (!matches) logSiteError(`Unsopported browser engine or version: ${engine}`);
    return matches;
  },

  strictConstSupported() {
    const supported = succeeds(() => compiles([], '"use strict"; const supported = true; return supported;'));
    if (!supported) logSiteError('Const word is not supported in strict mode');
    return supported;
  },

  checkForStrictLetSupport() {
    const supported = succeeds(() => compiles([], '"use strict"; let supported = true; return supported;'));
    if (!supported) logSiteError('Let word is not supported in strict mode');
    return supported;
  },
};

async function runCheck(featureId: string, checkType: string, operand: unknown): Promise<CheckResult> {
  console.debug(`${featureId}/${checkType}`, 'starting check');
  let reason: unknown;
  const check = Object.hasOwn(CHECKS, checkType) ? CHECKS[checkType] : undefined;
  try {
    if (!check) throw new Error(`There is no feature check "${checkType}".`);
    if (await check(featureId, operand)) return { featureId, checkType, operand, result: true };
  } catch (error) {
    reason = error;
  }
  console.debug(`${featureId}/${checkType}`, 'check failed');
  throw new FailedCheck(featureId, checkType, operand, reason);
}

/** Runs every check; the first one to fail ends the run. */
export async function checkForFeatures(features: RequiredFeatures): Promise<{ result: true; checks: CheckResult[] }> {
  const runs = Object.entries(features).flatMap(([featureId, checks]) =>
    Object.entries(checks).map(([checkType, operand]) => runCheck(featureId, checkType, operand)),
  );
  try {
    return { result: true, checks: await Promise.all(runs) };
  } catch (failed) {
    throw Object.assign(new Error('Features check failed'), { checks: [failed], result: false });
  }
}
