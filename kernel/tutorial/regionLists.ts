import { withoutIds } from '../region/idLists';

export const REGION_LISTS = ['vertices', 'edges', 'arcs', 'splines', 'polygons', 'faces', 'materials'] as const;

export type RegionListName = (typeof REGION_LISTS)[number];
export type RegionLists<Id = number> = Record<RegionListName, readonly Id[]>;
/** As steps hold them: lists may be missing, and ids may be decimal texts. */
export type StoredRegionLists = Partial<RegionLists<number | string>>;

export function mapRegionLists<Value>(make: (name: RegionListName) => Value): Record<RegionListName, Value> {
  return {
    vertices: make('vertices'),
    edges: make('edges'),
    arcs: make('arcs'),
    splines: make('splines'),
    polygons: make('polygons'),
    faces: make('faces'),
    materials: make('materials'),
  };
}

export const readRegionLists = (stored: StoredRegionLists): RegionLists =>
  mapRegionLists((name) => (Array.isArray(stored[name]) ? stored[name].map(Number) : []));

export const hasRegions = (lists: RegionLists): boolean => REGION_LISTS.some((name) => lists[name].length > 0);

/** The ids of a selection that another lacks, in their order; by flags, for half a million may be picked. */
export function idsMissingIn(ids: readonly number[], others: readonly number[]): number[] {
  let highest = -1;
  for (const id of ids) if (id > highest) highest = id;
  return withoutIds(ids, others, highest + 1);
}

/** Whether the selected ids are exactly the other ones, in any order. */
export const areSameIds = (selected: readonly number[], others: readonly number[]): boolean =>
  selected.length === others.length && idsMissingIn(selected, others).length === 0;
