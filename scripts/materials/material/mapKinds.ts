/*
 * Describes the kinds of image map and looks up their catalogue entries. `row` derives what
 * follows from a kind's name, and `MAPS` adds the record's field and the exceptions. The lookups
 * build their keys from the kind as well, so `ImageMaps` has to offer data, ids and categories
 * under matching names.
 */
import {
  type CatalogueCategory,
  type CatalogueEntry,
  ImageMaps,
  type MapKind,
} from '../../../kernel/materials/imageMaps';
import { type AttributeName, TYPES } from './attributes';

export interface MapKindRow {
  kind: MapKind;
  /** Where a record keeps the place of its map. */
  field: 'textureId' | 'bumpId' | 'normalId' | 'roughnessId' | 'matcapId' | 'envId';
  /**
   * The id that is assigned to take the map away.
   */
  none: string;
  writer: `apply${Capitalize<MapKind>}Map`;
  /** Under this key a tile carries its entry's id. */
  dataKey: string;
  types: readonly number[];
  /** The values that its page shows. */
  attributes: readonly AttributeName[];
  /** The kind that it takes the place of. */
  excludes?: MapKind;
}

/**
 * For 'bump' this gives `noBump` and `applyBumpMap`. `as const` keeps these as literal types,
 * without which `writer` would be a mere string and not fit `MapKindRow`.
 */
const row = (
  kind: MapKind,
  name: Capitalize<MapKind>,
  types: readonly number[],
  attributes: readonly AttributeName[] = [],
) => ({ kind, none: `no${name}`, writer: `apply${name}Map`, dataKey: kind, types, attributes }) as const;

/** In the order in which a slot stores them. */
export const MAPS: Readonly<Record<MapKind, MapKindRow>> = {
  texture: { ...row('texture', 'Texture', TYPES.lit), field: 'textureId' },
  bump: { ...row('bump', 'Bump', TYPES.uneven, ['bumpScale']), field: 'bumpId', excludes: 'normal' },
  normal: {
    ...row('normal', 'Normal', TYPES.uneven, ['normalScaleX', 'normalScaleY']),
    field: 'normalId',
    excludes: 'bump',
  },
  roughness: { ...row('roughness', 'Roughness', TYPES.physical), field: 'roughnessId' },
  matcap: { ...row('matcap', 'Matcap', TYPES.matcap), field: 'matcapId' },
  environment: {
    ...row('environment', 'Environment', TYPES.mirroring, ['reflectivity', 'refractivityEnabled', 'refractivity']),
    field: 'envId',
    none: 'noEnv',
    dataKey: 'env',
  },
};

export const MAP_ROWS = Object.values(MAPS);

export const entriesOf = (kind: MapKind): CatalogueEntry[] => ImageMaps[`${kind}Data`];
export const categoriesOf = (kind: MapKind): CatalogueCategory[] => ImageMaps[`${kind}Categories`];
/**
 * An unknown id has no place in the catalogue, and the result is then undefined.
 */
export const findEntry = (kind: MapKind, id: unknown): CatalogueEntry | undefined =>
  entriesOf(kind)[ImageMaps[`${kind}Map`][String(id)]];
/**
 * The user's own category is the last one: among five categories it has the id 4.
 */
export const isUserCategory = (kind: MapKind, categoryId: number): boolean =>
  categoryId === categoriesOf(kind).length - 1;

/**
 * Spelled out kind by kind, so that the compiler reports a kind that is left out.
 */
export function collectByKind<Value>(read: (row: MapKindRow) => Value): Record<MapKind, Value> {
  const { texture, bump, normal, roughness, matcap, environment } = MAPS;
  return {
    texture: read(texture),
    bump: read(bump),
    normal: read(normal),
    roughness: read(roughness),
    matcap: read(matcap),
    environment: read(environment),
  };
}
