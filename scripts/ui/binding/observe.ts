type Listener = () => void;

interface Watched {
  listeners: Set<Listener>;
  release(): void;
}

const watchedMembers = new WeakMap<object, Map<string, Watched>>();
const watchedLists = new WeakMap<object, Watched>();

const LIST_CHANGES = ['push', 'pop', 'shift', 'unshift', 'splice', 'sort', 'reverse', 'fill', 'copyWithin'] as const;

export function isObject(value: unknown): value is object {
  return (typeof value === 'object' && value !== null) || typeof value === 'function';
}

/**
 * Calls back whenever the member is written. Members that can't be redefined (frozen ones, pure getters) answer
 * nothing: whoever shows them reads them again when told to.
 */
export function watchMember(owner: object, key: string, listener: Listener): Listener | undefined {
  if (Array.isArray(owner)) return watchList(owner, listener);
  let members = watchedMembers.get(owner);
  let watched = members?.get(key);
  if (!watched) {
    const listeners = new Set<Listener>();
    const release = redefineMember(owner, key, () => notify(listeners));
    if (!release) return undefined;
    watched = { listeners, release };
    if (!members) {
      members = new Map();
      watchedMembers.set(owner, members);
    }
    members.set(key, watched);
  }
  const { listeners, release } = watched;
  listeners.add(listener);
  return () => {
    if (!listeners.delete(listener) || listeners.size > 0) return;
    members?.delete(key);
    release();
  };
}

/** Calls back after each of the list's own changing methods. */
export function watchList(list: unknown[], listener: Listener): Listener | undefined {
  let watched = watchedLists.get(list);
  if (!watched) {
    if (!Object.isExtensible(list)) return undefined;
    const listeners = new Set<Listener>();
    for (const name of LIST_CHANGES) {
      const change = list[name] as (...args: unknown[]) => unknown;
      Object.defineProperty(list, name, {
        configurable: true,
        writable: true,
        value(this: unknown[], ...args: unknown[]) {
          const answer = change.apply(this, args);
          notify(listeners);
          return answer;
        },
      });
    }
    const release = () => {
      watchedLists.delete(list);
      for (const name of LIST_CHANGES) Reflect.deleteProperty(list, name);
    };
    watched = { listeners, release };
    watchedLists.set(list, watched);
  }
  const { listeners, release } = watched;
  listeners.add(listener);
  return () => {
    if (listeners.delete(listener) && listeners.size === 0) release();
  };
}

function notify(listeners: Set<Listener>): void {
  for (const listener of [...listeners]) listener();
}

/** Puts a pair of get and set in the member's place; answers what puts the member back. */
function redefineMember(owner: object, key: string, changed: Listener): Listener | undefined {
  if (ArrayBuffer.isView(owner)) return undefined;
  const own = Object.getOwnPropertyDescriptor(owner, key);
  if (own ? !own.configurable : !Object.isExtensible(owner)) return undefined;
  const described = own ?? findInherited(owner, key);
  return described?.get || described?.set
    ? wrapAccessor(owner, key, described, own, changed)
    : wrapValue(owner, key, described, own, changed);
}

function findInherited(owner: object, key: string): PropertyDescriptor | undefined {
  for (let holder = Reflect.getPrototypeOf(owner); holder; holder = Reflect.getPrototypeOf(holder)) {
    const descriptor = Object.getOwnPropertyDescriptor(holder, key);
    if (descriptor) return descriptor;
  }
  return undefined;
}

function wrapAccessor(
  owner: object,
  key: string,
  { get, set }: PropertyDescriptor,
  own: PropertyDescriptor | undefined,
  changed: Listener,
): Listener | undefined {
  if (!set) return undefined;
  const wrapped = Reflect.defineProperty(owner, key, {
    configurable: true,
    enumerable: own?.enumerable ?? false,
    get,
    set(value: unknown) {
      set.call(this, value);
      changed();
    },
  });
  if (!wrapped) return undefined;
  return () => {
    if (own) Reflect.defineProperty(owner, key, own);
    else Reflect.deleteProperty(owner, key);
  };
}

function wrapValue(
  owner: object,
  key: string,
  described: PropertyDescriptor | undefined,
  own: PropertyDescriptor | undefined,
  changed: Listener,
): Listener | undefined {
  const isInherited = described !== own;
  if (isInherited || own?.writable === false) return undefined;
  let current: unknown = own?.value;
  const get = () => current;
  const wrapped = Reflect.defineProperty(owner, key, {
    configurable: true,
    enumerable: own?.enumerable ?? true,
    get,
    set(value: unknown) {
      if (Object.is(value, current) && !isObject(value)) return;
      current = value;
      changed();
    },
  });
  if (!wrapped) return undefined;
  return () => {
    if (Object.getOwnPropertyDescriptor(owner, key)?.get !== get) return;
    if (!own && current === undefined) Reflect.deleteProperty(owner, key);
    else {
      const enumerable = own?.enumerable ?? true;
      Reflect.defineProperty(owner, key, { configurable: true, enumerable, writable: true, value: current });
    }
  };
}
