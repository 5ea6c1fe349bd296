import { THREEkv } from '../../../kernel/base/namespace';
import type { Mesh } from '../../../kernel/geometry/contracts';
import { type CatalogueEntry, ImageMaps, type MapKind } from '../../../kernel/materials/imageMaps';
import { Services } from '../../core/services';
import type { ToolBackup } from '../../tools/toolBackup';
import { ATTRIBUTES, type Attribute, type AttributeValue, OWN_ATTRIBUTES, type ResetName } from './attributes';
import { collectByKind, entriesOf, MAP_ROWS, MAPS } from './mapKinds';
import {
  type Edges,
  type MaterialRecord,
  readEdges,
  readMapPlaces,
  readRecords,
  type SlotValues,
} from './materialRecords';

const HIGHLIGHT_TIME = 1200;

/** The looks of the tool's objects. Every edit goes into all slots of the current record, and into the record. */
export class EditedMaterials {
  readonly objects: readonly Mesh[];
  /** None while whole objects are selected. */
  readonly pickedFaces: readonly number[] | undefined;
  readonly records: readonly MaterialRecord[];
  /** The category whose tiles show, per kind; it need not be that of the record's map. */
  shownCategories: Record<MapKind, number>;
  record: MaterialRecord;
  readonly #backup: ToolBackup;
  #highlight: { record: MaterialRecord; timer: ReturnType<typeof setTimeout> } | undefined;

  constructor(backup: ToolBackup, objects: readonly Mesh[], pickedFaces?: readonly number[]) {
    this.#backup = backup;
    this.objects = objects;
    this.pickedFaces = pickedFaces;
    this.records = readRecords(objects, pickedFaces);
    this.record = this.records[0];
    this.shownCategories = this.#categoriesOfRecord();
  }

  selectMaterialRecord(index: number): void {
    this.record = this.records[index];
    this.shownCategories = this.#categoriesOfRecord();
  }

  takes = ({ types }: { types: readonly number[] }): boolean => types.includes(this.record.typeId);

  entryOf = (kind: MapKind): CatalogueEntry => entriesOf(kind)[this.record[MAPS[kind].field]] ?? entriesOf(kind)[0];

  /** The backup keeps the geometry by reference: whoever writes into it asks for this first. */
  makeEditable(mesh: Mesh): void {
    this.#backup.objects[this.objects.indexOf(mesh)].editableGeometry();
  }

  forEachSlot(write: (mesh: Mesh, slot: number, objectIndex: number) => void, record = this.record): void {
    for (const [index, slot] of record.meshData) write(this.objects[index], slot, index);
  }

  /** Also takes away the maps that the new type does not show. */
  assignType(type: number): void {
    this.record.typeId = type;
    for (const row of MAP_ROWS) if (!this.takes(row)) this.assignMap(row.kind, row.none);
    this.forEachSlot((mesh, slot) => Services.materialService.applyType(mesh, slot, type));
  }

  assign(attribute: Attribute, value: AttributeValue): void {
    if (!this.takes(attribute)) return;
    if (attribute.name === 'color') this.restoreHighlightedMaterial();
    const isShadingChanged = attribute.name === 'smoothShading' && value !== this.record.smoothShading;
    if (attribute.name === 'smoothShading' && !isShadingChanged) return;
    this.forEachSlot((mesh, slot) => {
      if (isShadingChanged) this.makeEditable(mesh);
      attribute.write(mesh, slot, value);
    });
    Object.assign(this.record, { [attribute.name]: value });
    if (attribute.name === 'wireframe') this.refreshEdges();
  }

  /** As they were, or are elsewhere: `assign` would make the view's edges the user's own. */
  assignEdges({ wireframe, isWireframeOfView }: Edges): void {
    this.forEachSlot((mesh, slot) => {
      if (isWireframeOfView) Services.materialService.leaveWireframeToView(mesh, slot);
      else Services.materialService.applyWireframeVisibility(mesh, slot, wireframe);
    });
    this.refreshEdges();
  }

  /** The view has a say in them, and may have changed. */
  refreshEdges(): void {
    for (const record of this.records) {
      const [[index, slot]] = record.meshData;
      Object.assign(record, readEdges(this.objects[index], slot));
    }
  }

  /** An id that the catalogue has lost means no map. */
  assignMap(kind: MapKind, id: string): void {
    const { field, writer, excludes } = MAPS[kind];
    const place = ImageMaps[`${kind}Map`][id] ?? 0;
    const entry = entriesOf(kind)[place];
    this.forEachSlot((mesh, slot) => Services.materialService[writer](mesh, slot, entry.id));
    this.record[field] = place;
    this.shownCategories[kind] = entry.categoryId;
    if (excludes && place !== 0 && this.record[MAPS[excludes].field] !== 0)
      this.assignMap(excludes, MAPS[excludes].none);
  }

  /** For an environment that has loaded, while the user may have chosen another record. */
  assignEnvironmentMap(record: MaterialRecord, id: string): void {
    if (record === this.record) {
      this.assignMap('environment', id);
      return;
    }
    this.forEachSlot((mesh, slot) => Services.materialService.applyEnvironmentMap(mesh, slot, id), record);
    record.envId = ImageMaps.environmentMap[id];
  }

  reset(name: ResetName): void {
    for (const attribute of ATTRIBUTES)
      if (attribute.resets.includes(name)) this.assign(attribute, attribute.standard());
    if (name === 'attributes') return;
    for (const row of MAP_ROWS) if (this.takes(row)) this.assignMap(row.kind, row.none);
  }

  /** Takes over the type of another slot, and all that this type takes of it. */
  copy(values: SlotValues): void {
    this.assignType(values.typeId);
    for (const attribute of OWN_ATTRIBUTES) {
      if (attribute.name === 'refractivityEnabled' && values.envId === 0) continue;
      this.assign(attribute, attribute.name === 'opacity' ? Math.round(values.opacity) : values[attribute.name]);
    }
    this.assignEdges(values);
    for (const row of MAP_ROWS) {
      if (this.takes(row)) this.assignMap(row.kind, entriesOf(row.kind)[values[row.field]]?.id ?? row.none);
    }
  }

  /** After a user's picture has gone, and those behind it have moved up in the slots. */
  refreshActiveMapEntries(): void {
    for (const record of this.records) {
      const [[index, slot]] = record.meshData;
      Object.assign(record, readMapPlaces(this.objects[index], slot));
    }
  }

  /** Shows for a moment where the record is. Its slots hold the highlight's colour meanwhile. */
  highlight(): void {
    this.restoreHighlightedMaterial();
    this.forEachSlot((mesh, slot) => Services.materialService.applyColor(mesh, slot, THREEkv.HIGHLIGHT_COLOR));
    this.#highlight = {
      record: this.record,
      timer: setTimeout(() => this.restoreHighlightedMaterial(), HIGHLIGHT_TIME),
    };
  }

  /** Comes before everything that reads, stores or takes back the slots. */
  restoreHighlightedMaterial(): void {
    if (!this.#highlight) return;
    const { record, timer } = this.#highlight;
    this.#highlight = undefined;
    clearTimeout(timer);
    this.forEachSlot((mesh, slot) => Services.materialService.applyColor(mesh, slot, record.color), record);
  }

  #categoriesOfRecord = (): Record<MapKind, number> => collectByKind(({ kind }) => this.entryOf(kind).categoryId);
}
