import { unitOf } from '../../../kernel/base/units';
import type { Mesh } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { Range } from '../material/attributes';
import type { EditedMaterials } from '../material/editedMaterials';
import { type MaterialGate, resetButton } from '../material/materialGate';
import type { PanelOptions } from '../material/panelOptions';
import { createChoice, createRow, type Handler, limitsOf, type Row, toNumber } from '../material/panelRows';
import { UNWRAPPED, UnwrapSection, type UnwrapState } from './unwrapSection';
import { type ProjectionParameters, readProjectionParameters, UvVersions } from './uvProjection';

const projectionOptions = [
  { value: 0, label: 'Original UV' },
  { value: 1, label: 'Face UV' },
  { value: 2, label: 'Box UV' },
  { value: 3, label: 'Plane UV' },
  { value: 4, label: 'Unwrapped UV' },
] as const;

/** The projections that read a setting. */
const PROJECTED = [1, 2, 3];
const RANGES = [
  { name: 'width', at: 0, axes: { XZY: 'X', XYZ: 'X' }, projections: [2, 3] },
  { name: 'height', at: 2, axes: { XZY: 'Y', XYZ: 'Z' }, projections: [2] },
  { name: 'depth', at: 4, axes: { XZY: 'Z', XYZ: 'Y' }, projections: [2, 3] },
] as const;
const TILES: Range = [0.05, 20, 0.05];

/** What a stroke keeps of the section. Texture coordinates are named by their versions, per object. */
export interface UvState {
  /** Per record: laying out all materials changes all of them. */
  projectionIds: number[];
  uvProjectionParameters: ProjectionParameters[];
  meshUVs: number[];
  /** Per record the versions that were left when its projection was changed from "Unwrapped UV". */
  storedUnwrappedUV: (number[] | undefined)[];
  unwrapping: UnwrapState;
}

const currentUnit = () => unitOf(Services.mainService.getUnits());

function toShown(length: number): number {
  const unit = currentUnit();
  return Number(unit.toShown(length).toFixed(unit.decimals));
}

/** How pictures are laid onto the faces of the current record. */
export class UvSection {
  readonly rows: Row[];
  readonly handlers: Record<string, Handler>;
  /** The rows of the projection, which the page shows in one of its modes. */
  readonly projectionRows: Row[];
  readonly unwrap: UnwrapSection;
  readonly #materials: EditedMaterials;
  readonly #gate: MaterialGate;
  readonly #versions: UvVersions;
  /** Those of the first object, or of the picked faces, when the tool opened. */
  readonly #firstParameters: readonly number[];
  #uvProjectionParameters: ProjectionParameters[];
  #storedUnwrappedUV: UvState['storedUnwrappedUV'] = [];

  constructor(
    materials: EditedMaterials,
    gate: MaterialGate,
    options: PanelOptions,
    setPicking: (isOn: boolean) => void,
  ) {
    this.#materials = materials;
    this.#gate = gate;
    this.#versions = new UvVersions(materials);
    this.#uvProjectionParameters = readProjectionParameters(materials);
    this.#firstParameters = [...this.#uvProjectionParameters[0]];
    const projection = this.#createProjectionRow();
    const resetSettings = gate.addButton(resetButton('uvsResetDefaults', () => this.reset()));
    const { objects, pickedFaces } = materials;
    const editFaceUVs = (mesh: Mesh) => this.#versions.edit(objects.indexOf(mesh));
    this.unwrap = new UnwrapSection(materials, gate, options, { objects, pickedFaces, editFaceUVs }, setPicking);
    this.projectionRows = [
      projection,
      ...RANGES.map((range) => this.#createRangeRow(range)),
      this.#createSlider('utile', 6, TILES, 'U Tile'),
      this.#createSlider('vtile', 7, TILES, 'V Tile'),
      { ...this.#createSlider('rotation', 8, [0, 360, 1]), unit: '°', decimals: 2 },
      createRow({ kind: 'button', name: 'reset', buttonId: 'uvsResetDefaults', commit: resetSettings }),
    ];
    this.rows = [...Object.values(this.unwrap.places).flat(), ...this.projectionRows];
    this.handlers = { ...this.unwrap.handlers, projectionChanged: projection.commit };
  }

  applyUvProjection(): void {
    const { record, objects } = this.#materials;
    const { label } = projectionOptions[record.projectionId];
    if (label === 'Original UV') this.#versions.copyFrom(objects.map(() => 0));
    else if (label === 'Unwrapped UV') this.#versions.copyFrom(this.#storedUnwrappedUV[record.id] ?? []);
    else this.#versions.project(label, this.#uvProjectionParameters);
  }

  reset(): void {
    this.#write(0, ...this.#firstParameters);
  }

  stopUnwrapPreview(): void {
    this.unwrap.stopUnwrapPreview();
  }

  capture(): UvState {
    return {
      projectionIds: this.#materials.records.map(({ projectionId }) => projectionId),
      uvProjectionParameters: structuredClone(this.#uvProjectionParameters),
      meshUVs: this.#versions.capture(),
      storedUnwrappedUV: structuredClone(this.#storedUnwrappedUV),
      unwrapping: this.unwrap.capture(),
    };
  }

  async restore({
    projectionIds,
    uvProjectionParameters,
    meshUVs,
    storedUnwrappedUV,
    unwrapping,
  }: UvState): Promise<void> {
    for (const [index, record] of this.#materials.records.entries()) record.projectionId = projectionIds[index];
    this.#uvProjectionParameters = structuredClone(uvProjectionParameters);
    this.#storedUnwrappedUV = structuredClone(storedUnwrappedUV);
    await this.unwrap.restore(unwrapping);
    this.#versions.restore(meshUVs);
  }

  close(): void {
    this.stopUnwrapPreview();
    Services.uvUnwrappingService.removePreviews();
  }

  #read = (at: number): number => this.#uvProjectionParameters[0][at];
  #isProjectedBy = (projections: readonly number[]): boolean =>
    projections.includes(this.#materials.record.projectionId);

  /** The same values go to every object, whatever its own box was. */
  #write(at: number, ...values: number[]): void {
    for (const parameters of this.#uvProjectionParameters) parameters.splice(at, values.length, ...values);
    // What was kept of an unwrapping may be older than the one that the faces have now.
    if (this.#materials.record.projectionId === UNWRAPPED) return;
    this.applyUvProjection();
    // The layout may be open beside the settings, to be looked at.
    Services.uvUnwrappingService.updateProfilesFromFaceUV();
  }

  #createProjectionRow(): Row {
    const materials = this.#materials;
    return createChoice(this.#gate, {
      parameter: 'projectionName',
      comparedBy: 'label',
      recordedLabel: 'Mapping',
      flashes: true,
      options: () => projectionOptions,
      current: () => projectionOptions[materials.record.projectionId],
      choose: ({ value }) => {
        const { record } = materials;
        if (record.projectionId === UNWRAPPED) this.#storedUnwrappedUV[record.id] = this.#versions.capture();
        record.projectionId = value;
        this.applyUvProjection();
        this.stopUnwrapPreview();
      },
    });
  }

  #createSlider(name: string, at: number, range: Range, label?: string): Row {
    const take = (given: unknown) => toNumber(given, range, this.#read(at));
    const change = this.#gate.addControl({
      read: () => ({ [name]: this.#read(at) }),
      apply: (values) => this.#write(at, take(values[name])),
      labels: label ? { [name]: label } : undefined,
      flashes: true,
      writesBack: true,
    });
    return createRow({
      kind: 'slider',
      name,
      parameters: [name],
      ...limitsOf(range),
      read: () => ({ value: this.#read(at), isShown: this.#isProjectedBy(PROJECTED) }),
      commit: ({ value }) => change({ [name]: take(value) }),
    });
  }

  /** It reaches one box length beyond each end, and shows the workspace's units and axis names. */
  #createRangeRow({ name, at, axes, projections }: (typeof RANGES)[number]): Row {
    const [lowName, highName] = [`${name}Low`, `${name}High`];
    const [first, last] = this.#firstParameters.slice(at, at + 2);
    const length = last - first || 1;
    const range: Range = [first - length, last + length, 0];
    const take = (given: unknown, place: number) => toNumber(given, range, this.#read(place));
    const change = this.#gate.addControl({
      read: () => ({ [lowName]: this.#read(at), [highName]: this.#read(at + 1) }),
      apply: (values) => this.#write(at, take(values[lowName], at), take(values[highName], at + 1)),
      flashes: true,
    });
    // An end that was not touched keeps the digits that its box doesn't show.
    const fromShown = (shown: number | undefined, place: number) =>
      shown === undefined || shown === toShown(this.#read(place))
        ? this.#read(place)
        : take(currentUnit().toMillimetres(shown), place);
    const row: Row = createRow({
      kind: 'range',
      name,
      parameters: [lowName, highName],
      decimals: 'length',
      read: () => {
        const ends = { low: toShown(this.#read(at)), high: toShown(this.#read(at + 1)) };
        const label = `${text(`material/${name}/label`)} (${axes[Services.mainService.getOrientation()]})`;
        const limits = { min: toShown(range[0]), max: toShown(range[1]), step: toShown(length) < 20 ? 0.01 : 0.5 };
        return {
          ...ends,
          ...limits,
          value: ends,
          label,
          unit: currentUnit().name,
          isShown: this.#isProjectedBy(projections),
        };
      },
      preview: ({ value }) => Object.assign(row, value),
      commit: ({ value }) => {
        // The slider tells both ends; a box has written its own into the row.
        if (typeof value === 'object') Object.assign(row, value);
        change({ [lowName]: fromShown(row.low, at), [highName]: fromShown(row.high, at + 1) });
      },
    });
    return row;
  }
}
