/** Accepts or refuses a number of selected objects. */
export type SelectionFilter = (selectedCount: number) => boolean;

export const SelectionFilters = {
  any: () => true,
  notEmpty: (count: number) => count > 0,
  oneObject: (count: number) => count === 1,
  twoObjects: (count: number) => count === 2,
  resolve: (filter?: SelectionFilter): SelectionFilter => filter ?? SelectionFilters.any,
} satisfies Record<string, unknown>;

/** What kinds of selection a tool works on. */
export const SelectionRestrictions = {
  onlyProfiles: 'onlyProfiles',
  onlyObjects: 'onlyObjects',
  withoutRegions: 'withoutRegions',
  onlyObjectsWithoutGroups: 'onlyObjectsWithoutGroups',
  withoutProfiles: 'withoutProfiles',
  withoutVertices: 'withoutVertices',
  needsProfile: 'needsProfile',
  needsProfileAndMesh: 'needsProfileAndMesh',
  specialSelection: 'specialSelection',
  withoutVerticesSelection: 'withoutVerticesSelection',
  withoutProfileVerticesSelection: 'withoutProfileVerticesSelection',
  objectsOrEdges: 'objectsOrEdges',
  meshOrPolygonsOrFaces: 'meshOrPolygonsOrFaces',
  oneTypeObjects: 'oneTypeObjects',
  allowRegions: 'allowRegions',
} as const;
export type SelectionRestriction = keyof typeof SelectionRestrictions;

/** Accepts or refuses a rendering mode. */
export type RenderingModeFilter = (mode: string) => boolean;

const SEPARATORS = /[,\s;]+/;

export const RenderingModeFilters = {
  any: (_mode?: string) => true,
  not:
    (refused: string): RenderingModeFilter =>
    (mode) =>
      mode !== refused,
  multipleModes:
    (modes: Readonly<Record<string, unknown>>): RenderingModeFilter =>
    (mode) =>
      Object.hasOwn(modes, mode),
  resolve(value?: string | Readonly<Record<string, unknown>> | null): RenderingModeFilter {
    if (!value || value === 'any' || value === '*') return RenderingModeFilters.any;
    if (typeof value !== 'string') return RenderingModeFilters.multipleModes(value);
    if (value === 'resolve' || value === 'multipleModes') {
      globalThis.reportAppWarning('Invalid renderingModeFilter for resolve function: ', value);
      return RenderingModeFilters.any;
    }
    const modes = value.split(SEPARATORS).filter(Boolean);
    return RenderingModeFilters.multipleModes(Object.fromEntries(modes.map((mode) => [mode, true])));
  },
};
