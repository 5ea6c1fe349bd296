import type { MapKind } from '../../../kernel/materials/imageMaps';
import { Services } from '../../core/services';
import { isTutorialRecorded } from '../../tools/tutorialGate';
import type { TutorialSnapshot } from '../../tutorials/tutorialRecordService';
import type { UvSection, UvState } from '../uv/uvSection';
import { type Attributes, collectAttributes, OWN_ATTRIBUTES } from './attributes';
import type { EditedMaterials } from './editedMaterials';
import type { LightSection, LightSectionState } from './lightSection';
import { collectByKind, MAP_ROWS } from './mapKinds';
import type { PanelOptions } from './panelOptions';
import type { UserMediaButtons } from './userMediaButtons';

/** Each end of a stroke. It is stored in the browser's database, so it holds plain values, and maps by their ids. */
export interface MaterialToolState {
  options: PanelOptions;
  materialSection: { materialId: number; typeId: number; isWireframeOfView: boolean };
  attributeSection: Attributes;
  maps: Record<MapKind, { id: string; shownCategory: number }>;
  uv: UvState;
  light: LightSectionState;
  /** These two only while a tutorial is recorded. */
  tutorialData?: TutorialSnapshot;
  customTexturesData?: [id: string, url: string][];
}

/** What a snapshot is taken of. */
export interface ToolParts {
  readonly options: PanelOptions;
  readonly materials: EditedMaterials;
  readonly uv: UvSection;
  readonly light: LightSection;
  readonly userMedia: UserMediaButtons;
}

export function captureToolState({ options, materials, uv, light, userMedia }: ToolParts): MaterialToolState {
  const { record } = materials;
  return {
    options: { ...options },
    materialSection: {
      materialId: record.id,
      typeId: record.typeId,
      isWireframeOfView: record.isWireframeOfView,
    },
    attributeSection: collectAttributes(({ name }) => record[name]),
    maps: collectByKind(({ kind }) => ({
      id: materials.entryOf(kind).id,
      shownCategory: materials.shownCategories[kind],
    })),
    uv: uv.capture(),
    light: light.capture(),
    ...(isTutorialRecorded() && {
      tutorialData: Services.tutorialRecordService.getUndoRedoData(),
      customTexturesData: userMedia.captureImages(),
    }),
  };
}

function restoreAttributes(materials: EditedMaterials, values: Attributes): void {
  for (const attribute of OWN_ATTRIBUTES) {
    const value = values[attribute.name];
    if (materials.record[attribute.name] !== value) materials.assign(attribute, value);
  }
}

function restoreLook(materials: EditedMaterials, { materialSection, attributeSection, maps }: MaterialToolState): void {
  materials.selectMaterialRecord(materialSection.materialId);
  if (materials.record.typeId !== materialSection.typeId) {
    // A pick changes the type together with values that only this one takes.
    restoreAttributes(materials, attributeSection);
    materials.assignType(materialSection.typeId);
  }
  restoreAttributes(materials, attributeSection);
  const { wireframe } = attributeSection;
  materials.assignEdges({ wireframe, isWireframeOfView: materialSection.isWireframeOfView });
  for (const { kind } of MAP_ROWS)
    if (materials.entryOf(kind).id !== maps[kind].id) materials.assignMap(kind, maps[kind].id);
  materials.shownCategories = collectByKind(({ kind }) => maps[kind].shownCategory);
}

/** Records nothing, and writes only what differs from the present, and the edges. */
export async function restoreToolState(parts: ToolParts, state: MaterialToolState): Promise<void> {
  const { options, materials, uv, light, userMedia } = parts;
  const { tutorialData, customTexturesData } = state;
  materials.restoreHighlightedMaterial();
  if (customTexturesData && isTutorialRecorded()) await userMedia.restoreImages(customTexturesData);
  Object.assign(options, state.options);
  restoreLook(materials, state);
  await uv.restore(state.uv);
  light.restore(state.light);
  if (tutorialData && isTutorialRecorded()) await Services.tutorialRecordService.setFromUndoRedo(tutorialData);
}
