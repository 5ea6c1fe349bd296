/** Members that lead from a value to the code of the page, or change what others see. */
const CLOSED_MEMBERS = new Set([
  'constructor',
  'prototype',
  '__proto__',
  '__defineGetter__',
  '__defineSetter__',
  '__lookupGetter__',
  '__lookupSetter__',
  'caller',
  'callee',
  'arguments',
  'call',
  'apply',
  'bind',
  // Runs a text with the page's own rights.
  'callSafeScript',
]);

const codeMakers = [
  Function,
  Object.getPrototypeOf(async () => {}).constructor,
  Object.getPrototypeOf(function* () {}).constructor,
  Object.getPrototypeOf(async function* () {}).constructor,
];

// biome-ignore lint/security/noGlobalEval: named here to keep it out of reach.
const CLOSED_VALUES = new Set<unknown>([globalThis, globalThis.document, eval, Object, Reflect, ...codeMakers]);
CLOSED_VALUES.delete(undefined);

/** The windows of frames are objects of their own. */
const isWindow = (value: unknown) => Object.prototype.toString.call(value) === '[object Window]';

/** Expressions come from dictionaries and plugins, which a web service may have sent: some values are not theirs. */
export function allowValue<Value>(value: Value): Value {
  if (CLOSED_VALUES.has(value) || isWindow(value)) throw new Error('Expressions cannot reach the page itself.');
  return value;
}

export function readMember(owner: unknown, member: unknown): unknown {
  // The name is made text once: an object could name itself differently the second time.
  const name = String(member);
  if (CLOSED_MEMBERS.has(name)) throw new Error(`Expressions cannot read "${name}".`);
  if (owner === undefined || owner === null) return undefined;
  return allowValue(Reflect.get(Object(owner), name, owner));
}

export function hasMember(owner: unknown, name: string): boolean {
  return owner !== undefined && owner !== null && name in Object(owner);
}
