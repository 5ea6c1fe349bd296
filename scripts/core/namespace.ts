/** Anything that can be called with the arguments its caller knows about. */
type Callable = (...args: never[]) => unknown;

export function isCallable(value: unknown): value is Callable {
  return typeof value === 'function';
}

/** Names that no member may take: they are the operations every namespace has. */
const RESERVED_NAMES = new Set([
  '.',
  '^',
  'constructor',
  'hasMember',
  'getMember',
  'find',
  'memberIsCallable',
  'invokeMember',
  'callMember',
  'addFunction',
  'isNamespace',
  'ensureForNamespace',
  'addValue',
  '_notFound',
  '_notFunction',
  '_nameIsBusy',
  '_canUseName',
  '_invalidName',
]);

/** A tree of named values, callables and further namespaces; its members lie on the object itself. */
export class Namespace {
  readonly _name: string;
  readonly _parent: Namespace | null;
  readonly _isRoot: boolean;
  readonly _fullPath: string;

  constructor(name: string, parent: Namespace | null = null) {
    this._name = name;
    this._parent = parent;
    this._isRoot = parent === null;
    // Fixed at creation and used in error messages: a child "tools" of the root "app" has the path
    // "app.tools".
    this._fullPath = parent ? `${parent._fullPath}.${name}` : name;
  }

  hasMember(name: string): boolean {
    // Own members count, and so do the methods of this class, but not what every object inherits:
    // "find" is a member, "toString" is not until someone adds it.
    return Object.hasOwn(this, name) || (name in this && !(name in Object.prototype));
  }

  getMember(name: string, failIfMissing = true): unknown {
    if (this.hasMember(name)) return Reflect.get(this, name);
    if (failIfMissing) this._notFound(name);
    return undefined;
  }

  /** Looks a member up by its path: names joined by dots, "^" for the enclosing namespace. */
  find(path: string, failIfMissing = true): unknown {
    if (!path.includes('.')) return this.getMember(path, failIfMissing);
    let reached: unknown = this;
    // From app.tools the path "^.files.open" goes to app, then to its member files, then to open.
    // Each further step needs a namespace to start from, so going above the root, whose parent is
    // null, or through a plain value ends in the check below.
    for (const segment of path.split('.')) {
      if (!(reached instanceof Namespace)) {
        if (failIfMissing) this._notFound(path);
        return undefined;
      }
      reached = segment === '^' ? reached._parent : reached.getMember(segment, failIfMissing);
    }
    return reached;
  }

  memberIsCallable(name: string): boolean {
    return isCallable(this.getMember(name, false));
  }

  invokeMember(name: string, receiver: unknown, args: readonly unknown[]): unknown {
    const member = this.getMember(name);
    // _notFunction never returns, which is what makes the cast in the next line hold. The member
    // runs with the given receiver as its "this", not with the namespace.
    if (!isCallable(member)) this._notFunction(name);
    return Reflect.apply(member as Callable, receiver, args);
  }

  callMember(name: string, receiver: unknown, ...args: unknown[]): unknown {
    return this.invokeMember(name, receiver, args);
  }

  addFunction(name: string, callable: Callable): this {
    if (!isCallable(callable)) throw new Error('Only functions and other callables can be added via addFunction');
    return this.#store(name, callable);
  }

  addValue(name: string, value: unknown): this {
    // A lookup answers undefined for a missing member, and #store and ensureForNamespace take that
    // to mean a free name. An empty value would blur the two.
    if (value === undefined || value === null) {
      throw new Error(
        'Members with values undefined or null are not allowed. Use a container object value with undefined or null property',
      );
    }
    if (value instanceof Namespace) throw new Error('Use ensureForNamespace function to add sub-namespaces');
    if (isCallable(value)) throw new Error('Use addFunction to register callable members');
    return this.#store(name, value);
  }

  isNamespace(name: string): boolean {
    return this.getMember(name, false) instanceof Namespace;
  }

  ensureForNamespace(name: string): Namespace {
    // The name is checked before the lookup because getMember also finds the methods of this
    // class. Calling this again with the same name returns the namespace made the first time.
    if (!this._canUseName(name)) this._invalidName(name);
    const existing = this.getMember(name, false);
    if (existing instanceof Namespace) return existing;
    if (existing !== undefined) throw new Error(`The name ${name} busy bot a non-namespace entity`);
    const added = new Namespace(name, this);
    Reflect.set(this, name, added);
    return added;
  }

  _canUseName(name: string): boolean {
    return !RESERVED_NAMES.has(name);
  }

  _notFound(name: string): never {
    throw new Error(`Member ${name} not found in ${this._fullPath}`);
  }

  _notFunction(name: string): never {
    throw new Error(`The ${name} of ${this._fullPath} is not a callable thingy`);
  }

  _invalidName(name: string): never {
    throw new Error(`The name ${name} is invalid or reserved`);
  }

  _nameIsBusy(name: string): never {
    throw new Error(`Name ${name} is used already for a member`);
  }

  #store(name: string, member: unknown): this {
    if (!this._canUseName(name)) this._invalidName(name);
    // Members are never overwritten. The fields set by the constructor, such as "_name", are not
    // in the reserved list but are refused here, since the object already has them.
    if (this.getMember(name, false) !== undefined) this._nameIsBusy(name);
    Reflect.set(this, name, member);
    return this;
  }
}
