import { isCallable, Namespace } from './namespace';

/** The build this page runs, read from its body element. */
export interface Deployment {
  /** "v" and the build number. */
  version?: string;
  gitInfo?: string;
  /** The deployment id: the build's time in 17 digits. */
  date?: string;
  environment?: string;
}

/** What modules hang on the root namespace, each declared by the module that sets it. */
export interface RootMembers {
  Deployment: Deployment;
}

class Root extends Namespace {
  readonly isCallable = isCallable;

  /** The root namespace under a global name of its own, made when the name is free. */
  ensureForRootNamespace(name: string): Namespace {
    const existing: unknown = Reflect.get(globalThis, name);
    if (existing instanceof Namespace) return existing;
    if (existing !== undefined) {
      throw new Error(`Global name is already in use but it is not an applicaton namespace${name}`);
    }
    if (!name || !this._canUseName(name)) throw new Error('Invalid name for root namespace is specified');
    const root = new Namespace(name);
    Reflect.set(globalThis, name, root);
    return root;
  }
}

export type CorvaneRoot = Root & RootMembers;

declare global {
  var Corvane: CorvaneRoot;
  var App: CorvaneRoot;
}

function readDeployment(): Deployment {
  const attribute = (name: string) => globalThis.document?.body?.getAttribute(name) ?? undefined;
  return {
    version: attribute('data-deployment-version'),
    gitInfo: attribute('data-git-info'),
    date: attribute('data-deployment-date'),
    environment: attribute('data-environment'),
  };
}

/** A page script that ran earlier may have left a plain record under the name: its members move over. */
function makeRoot(): CorvaneRoot {
  const early: unknown = Reflect.get(globalThis, 'Corvane');
  const root = new Root('Corvane') as CorvaneRoot;
  if (typeof early === 'object' && early !== null) Object.assign(root, early);
  root.Deployment = readDeployment();
  globalThis.Corvane = root;
  globalThis.App = root;
  return root;
}

/** The root of everything the editor shares; pages reach it as `Corvane` or `App`. */
export const Corvane = makeRoot();
