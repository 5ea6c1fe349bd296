import { type Dispatch, type SetStateAction, useEffect, useLayoutEffect, useReducer, useState } from 'react';
import type { PrinterCatalogue, PrinterProfileData } from '../profiles/profileData';
import type { Source } from '../state/observables';
import { inBuildFolder } from '../state/page';
import type { UIGlobalStateFlags } from '../state/states';

/** Draws the component anew whenever one of the sources tells of a change. */
export function useObserved(...sources: Source[]): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useLayoutEffect(() => {
    for (const source of sources) source.addObserver(redraw);
    return () => {
      for (const source of sources) source.removeObserver(redraw);
    };
  });
}

/** Makes a model when the component is first shown, and ends it with the component. */
export function useModel<Model extends { destructor(): void }>(create: () => Model): Model | undefined {
  const [createOnce] = useState(() => create);
  const [model, setModel] = useState<Model>();
  useLayoutEffect(() => {
    const made = createOnce();
    setModel(made);
    return () => made.destructor();
  }, [createOnce]);
  return model;
}

export type SetUiState = Dispatch<SetStateAction<number>>;

/** Keeps one bit of the preview's flags, and leaves the others alone. */
export function useUiFlag(setUiState: SetUiState, flag: UIGlobalStateFlags, isSet: boolean): void {
  useLayoutEffect(() => setUiState((flags) => (isSet ? flags | flag : flags & ~flag)), [setUiState, flag, isSet]);
}

export const CATALOGUE_FAILURE = 'The list of printers could not be loaded. Reload the page to try again.';

/** Nothing while the catalogue is on its way. */
export function useProfilesLoader(): PrinterCatalogue | 'failed' | undefined {
  const [catalogue, setCatalogue] = useState<PrinterCatalogue | 'failed'>();
  useEffect(() => {
    const request = new AbortController();
    fetch(inBuildFolder('profiles.json'), { signal: request.signal })
      .then((response) => (response.ok ? response.json() : 'failed'))
      .catch(() => 'failed')
      .then((result) => request.signal.aborted || setCatalogue(result));
    return () => request.abort();
  }, []);
  return catalogue;
}

/** Null when the catalogue has no such printer. */
export function useProfileLoader(printerId: string): PrinterProfileData | null | 'failed' | undefined {
  const catalogue = useProfilesLoader();
  if (typeof catalogue !== 'object') return catalogue;
  return Object.hasOwn(catalogue, printerId) ? catalogue[printerId] : null;
}
