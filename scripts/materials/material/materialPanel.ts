import type { MapKind } from '../../../kernel/materials/imageMaps';
import { createPanelMembers, type ToolPanelMembers } from '../../tools/toolPanel';
import { createAttributeRows } from './attributeSection';
import { materialTypes, TYPES } from './attributes';
import { collectByKind, MAP_ROWS } from './mapKinds';
import { describeLack, MapSection } from './mapSection';
import { type MaterialGate, resetButton } from './materialGate';
import { createPageRows, type PanelOptions } from './panelOptions';
import { createChoice, createRow, type Handler, type Row } from './panelRows';
import type { ToolParts } from './toolState';
import { type TutorialLocks, updateTutorialBlocking } from './tutorialGuidance';
import { LOAD_IMAGE_BUTTON } from './userMediaButtons';

/** What `material.html` binds to. The handlers of the controls are members too, under their own names. */
interface MaterialPanelModel extends ToolPanelMembers, TutorialLocks, Pick<ToolParts, 'uv' | 'light' | 'userMedia'> {
  options: PanelOptions;
  rows: Record<
    | 'head'
    | 'look'
    | 'mapKind'
    | 'lightPage'
    | 'resetLook'
    | 'resetMaps'
    | 'resetLight'
    | 'addImage'
    | 'addEnvironment',
    Row[]
  >;
  /** The page of the map that shows; none on the other pages. */
  shownMap: MapSection | undefined;
  /** The buttons for the user's own media on that page. */
  addMedium: Row[];
  removeMedium: Handler;
  /** Says which types have UVs, while the present one has none. */
  uvLack: string;
}

const button = (name: string, buttonId: string | undefined, commit: Handler): Row =>
  createRow({ kind: 'button', name, buttonId, commit });
const capitalize = (name: string) => name.charAt(0).toUpperCase() + name.slice(1);

function createRecordRows({ materials, uv }: ToolParts, gate: MaterialGate) {
  const toOption = ({ id, label }: { id: number; label: string }) => ({ id, label, value: label });
  return {
    materialChanged: createChoice(gate, {
      parameter: 'activeMaterial',
      comparedBy: 'label',
      options: () => materials.records.map(toOption),
      current: () => toOption(materials.record),
      choose({ id }) {
        uv.stopUnwrapPreview();
        materials.selectMaterialRecord(id);
        materials.highlight();
      },
    }),
    typeChanged: createChoice(gate, {
      parameter: 'materialType',
      comparedBy: 'label',
      flashes: true,
      options: () => materialTypes,
      current: () => materialTypes[materials.record.typeId],
      choose: ({ value }) => materials.assignType(value),
    }),
  };
}

function createResets({ materials, uv, light }: ToolParts, gate: MaterialGate) {
  const resetAll = () => {
    uv.stopUnwrapPreview();
    materials.assignType(0);
    materials.reset('material');
    uv.reset();
    light.reset();
  };
  const add = (id: string, perform: () => void) => button('reset', id, gate.addButton(resetButton(id, perform)));
  const whole = {
    ...resetButton('resetMaterial', resetAll),
    name: 'Reset Material',
    purpose: 'reset material settings',
  };
  return {
    attributes: add('attributesResetDefaults', () => materials.reset('attributes')),
    maps: add('mapsResetDefaults', () => materials.reset('maps')),
    light: button('reset', 'lightResetDefaults', light.resetSettings),
    material: button('resetMaterial', whole.id, gate.addButton(whole)),
  };
}

/** The panel's model, and what keeps it in step with the tool: everything that it shows is read from there. */
export class MaterialPanel {
  readonly model: MaterialPanelModel;
  readonly maps: Record<MapKind, MapSection>;
  readonly #parts: ToolParts;
  readonly #rows: Row[];

  constructor(parts: ToolParts, gate: MaterialGate) {
    const { options, materials, uv, light, userMedia } = parts;
    const attributes = [...createAttributeRows(materials, gate)];
    const rowsOf = (names: readonly string[]) =>
      attributes.filter(([{ name }]) => names.includes(name)).map(([, row]) => row);
    const ofMaps = rowsOf(MAP_ROWS.flatMap((row) => row.attributes));
    const choices = {
      ...createRecordRows(parts, gate),
      ...createPageRows(options, materials, gate, () => uv.stopUnwrapPreview()),
    };
    const resets = createResets(parts, gate);
    const rows = {
      head: [choices.materialChanged, choices.changeMaterialSettingOption],
      look: [choices.typeChanged, ...attributes.map(([, row]) => row).filter((row) => !ofMaps.includes(row))],
      mapKind: [choices.changeMapSettingOption],
      lightPage: [choices.changeLightSettingOption],
      resetLook: [resets.attributes, resets.material],
      resetMaps: [resets.maps],
      resetLight: [resets.light],
      addImage: [button('addImage', LOAD_IMAGE_BUTTON, userMedia.loadCustom)],
      addEnvironment: [button('addEnvironment', 'addEnvironmentMap', userMedia.openCustomEnvironmentMaps)],
    };
    this.#parts = parts;
    this.maps = collectByKind((row) => new MapSection(row, rowsOf(row.attributes), materials, gate));
    const sections = Object.values(this.maps);
    this.#rows = [
      ...Object.values(rows),
      ofMaps,
      uv.rows,
      light.lightRows,
      light.shadowRows,
      ...sections.map((one) => one.categoryRows),
    ].flat();
    const handlers = Object.fromEntries([
      ...Object.entries(choices).map(([name, { commit }]) => [name, commit]),
      ...attributes.map(([{ handler }, { commit }]) => [handler, commit]),
      ...sections.map(({ kind, categoryRows }) => [`${kind}CategoryChanged`, categoryRows[0].commit]),
      ...sections.map(({ kind, applyTile }) => [`apply${capitalize(kind)}`, applyTile]),
    ]);
    this.model = {
      ...handlers,
      ...light.handlers,
      ...uv.handlers,
      ...createPanelMembers(gate.tool),
      resetMaterial: resets.material.commit,
      options,
      rows,
      uv,
      light,
      userMedia,
      shownMap: undefined,
      addMedium: rows.addImage,
      removeMedium: userMedia.removeCustom,
      uvLack: '',
      blockedByTutorialsButtons: {},
      blockedByTutorialsDropdowns: {},
    };
  }

  updateSectionVisibility(): void {
    const { options, materials } = this.#parts;
    const kinds: Partial<Record<string, MapKind>> = { textures: 'texture', maps: options.mapSettingOption };
    const kind = kinds[options.materialSettingOption];
    const shownMap = kind && this.maps[kind];
    for (const section of Object.values(this.maps)) section.refresh();
    if (this.model.shownMap !== shownMap) this.model.shownMap = shownMap;
    const { rows, userMedia } = this.model;
    this.model.addMedium = kind === 'environment' ? rows.addEnvironment : rows.addImage;
    this.model.removeMedium = kind === 'environment' ? userMedia.removeCustomEnvironmentMap : userMedia.removeCustom;
    this.model.uvLack = materials.takes({ types: TYPES.lit }) ? '' : describeLack(TYPES.lit);
    this.#parts.uv.unwrap.refresh();
    for (const row of this.#rows) Object.assign(row, row.read());
    updateTutorialBlocking(this.#rows, this.model);
  }
}
