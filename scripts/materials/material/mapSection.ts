import { Color } from 'three';
import { hooks } from '../../../kernel/base/hooks';
import type { CatalogueEntry, MapKind } from '../../../kernel/materials/imageMaps';
import { text, warn } from '../../core/texts';
import { isTutorialRecorded, performGated } from '../../tools/tutorialGate';
import { ATTRIBUTES, materialTypes } from './attributes';
import type { EditedMaterials } from './editedMaterials';
import { categoriesOf, entriesOf, findEntry, isUserCategory, MAPS, type MapKindRow } from './mapKinds';
import { CATEGORY, type MaterialGate } from './materialGate';
import { createChoice, type Row, readTileId, type Told } from './panelRows';

interface Tile {
  entry: CatalogueEntry;
  picture: string | undefined;
  /** What the tile and its remove button carry. */
  dataset: Record<string, string>;
  removalDataset: Record<string, string>;
}

function pictureOf({ preview, url, frontImage }: CatalogueEntry): string | undefined {
  const address = frontImage?.src ?? preview ?? url ?? undefined;
  return address?.startsWith('~') ? hooks.resolveAddress(address) : address;
}

/** Says which types have what the present one lacks. */
export function describeLack(types: readonly number[]): string {
  const names = materialTypes.filter(({ value }) => types.includes(value)).map(({ label }) => label);
  return text('material/otherTypes', { types: names.join(', ') });
}

/** The page of one kind of map: its categories, the tiles of the shown one, and the values that go with it. */
export class MapSection {
  readonly kind: MapKind;
  readonly categoryRows: Row[];
  readonly attributeRows: Row[];
  readonly lack: string;
  isTaken = false;
  tiles: Tile[] = [];
  showsUserMedia = false;
  /** Says how to fill a category that has no tiles. */
  emptyNote = '';
  readonly #row: MapKindRow;
  readonly #materials: EditedMaterials;
  readonly #gate: MaterialGate;
  readonly #tiles = new WeakMap<CatalogueEntry, Tile>();

  constructor(row: MapKindRow, attributeRows: Row[], materials: EditedMaterials, gate: MaterialGate) {
    this.kind = row.kind;
    this.#row = row;
    this.#materials = materials;
    this.#gate = gate;
    this.attributeRows = attributeRows;
    this.categoryRows = [this.#createCategoryRow()];
    this.lack = describeLack(row.types);
  }

  readonly applyTile = (event: Told): Promise<void> => this.applyEntry(readTileId(event, this.#row.dataKey));

  async applyEntry(id: unknown): Promise<void> {
    const { kind } = this;
    const entry = findEntry(kind, id);
    if (!entry || !this.#materials.takes(this.#row)) return;
    const isApplied = await performGated({
      isExpected: (player) => player.isApplyMapAvailable(entry, kind),
      perform: () => this.#assign(entry),
      report: (player) => player.validateApplyMap(entry, kind),
      record: (recorder) => recorder.recordApplyMap(entry, kind, CATEGORY),
    });
    if (isApplied) this.#gate.finish(true);
  }

  refresh(): void {
    const { kind } = this;
    const chosen = this.#materials.entryOf(kind);
    for (const entry of entriesOf(kind)) entry.active = entry === chosen && entry.categoryId !== 0;
    const { id, elements } = categoriesOf(kind)[this.#materials.shownCategories[kind]];
    this.isTaken = this.#materials.takes(this.#row);
    this.tiles = id === 0 ? [] : elements.map((entry) => this.#tileOf(entry));
    this.showsUserMedia = isUserCategory(kind, id);
    this.emptyNote = this.tiles.length > 0 ? '' : text(this.#emptyNoteKey());
  }

  #emptyNoteKey(): string {
    if (!this.showsUserMedia) return 'material/chooseCategory';
    return this.kind === 'environment' ? 'material/noOwnEnvironments' : 'material/noOwnImages';
  }

  /** The same tile at every refresh, so that it keeps the keyboard's focus. */
  #tileOf(entry: CatalogueEntry): Tile {
    const tile = this.#tiles.get(entry) ?? {
      entry,
      picture: pictureOf(entry),
      dataset: { [this.#row.dataKey]: entry.id },
      removalDataset: { [this.kind === 'environment' ? 'env' : 'map']: entry.id },
    };
    this.#tiles.set(entry, tile);
    return tile;
  }

  #assign(entry: CatalogueEntry): true {
    const color = ATTRIBUTES.find(({ name }) => name === 'color');
    if (this.kind === 'texture' && color && entry.color !== undefined) {
      this.#materials.assign(color, `#${new Color(entry.color).getHexString()}`);
    }
    this.#materials.assignMap(this.kind, entry.id);
    return true;
  }

  #createCategoryRow(): Row {
    const { kind } = this;
    const materials = this.#materials;
    const options = () => categoriesOf(kind).map(({ id, title }) => ({ value: id, label: title }));
    return createChoice(this.#gate, {
      parameter: `${kind}Category`,
      textsName: 'category',
      comparedBy: 'label',
      options,
      current: () => options()[materials.shownCategories[kind]],
      mayChoose({ value }) {
        const isRefused = kind === 'environment' && isUserCategory(kind, value) && isTutorialRecorded();
        if (isRefused) warn('messages/tutorials/functionalityBlockedByTutorial');
        return !isRefused;
      },
      choose({ value }, { isValidated }) {
        const isRemoval = value === 0 && materials.shownCategories[kind] !== 0 && isValidated;
        if (isRemoval) materials.assignMap(kind, MAPS[kind].none);
        materials.shownCategories[kind] = value;
      },
    });
  }
}
