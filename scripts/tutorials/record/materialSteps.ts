import { isRecord } from '../../../kernel/base/isRecord';
import type { ParameterValues } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import type { ColorChangeData } from '../../ui/widgets/colorPicker';
import { hexToRgb, normalizeHex, rgbToHsb } from '../../ui/widgets/colors';
import type { SeamStates } from '../play/expectations';
import { recordPressButton, recordPressToolButton } from './buttonSteps';
import { recordMouseClick } from './pointerSteps';
import { recording } from './recording';
import { registerSelectionChangeIfNeeded } from './selectionSteps';
import { recordToolParameterChange } from './toolSteps';

const CATEGORY = 'editObject';

type PickerData = NonNullable<ColorChangeData['pickerData']>;

function findChosenColor({ type, palletData, pickerData }: ColorChangeData): string | undefined {
  if (type === 'pallet') return palletData?.hex;
  return pickerData?.[`${pickerData.type}Data`]?.hex;
}

const nameChannels = (model: 'rgb' | 'hsb', values: readonly unknown[]) =>
  Object.fromEntries([...model].map((letter, index) => [`${model}_${letter}`, values[index]]));

const CHANNEL_LABELS = { rgb_r: 'R', rgb_g: 'G', rgb_b: 'B', hsb_h: 'H', hsb_s: 'S', hsb_b: 'B' };

/** The steps in the picker of one colour field. */
class ColorSteps {
  readonly #tool: { toolId: string; toolName: string };
  readonly #ofPicker: ParameterValues;

  constructor(toolId: string, toolName: string, pickerId: string) {
    this.#tool = { toolId, toolName };
    this.#ofPicker = { pickerId };
  }

  press(buttonId: string, name: string, phrase: string, extra = this.#ofPicker): void {
    recordPressToolButton(buttonId, name, phrase, CATEGORY, undefined, extra);
  }

  mix({ type, rgbData, hsbData, pickData }: PickerData, color: string, previousColor: string): void {
    const previous = hexToRgb(normalizeHex(previousColor) ?? '#ffffff');
    this.press('colorPickerPicker', 'Picker', 'use custom color');
    if (type === 'rgb' && rgbData) this.#setChannels('rgb', [rgbData.r, rgbData.g, rgbData.b], previous);
    else if (type === 'hsb' && hsbData) {
      this.press('colorPickerHSB', 'HSB', 'use HSB colors');
      this.#setChannels('hsb', [hsbData.h, hsbData.s, hsbData.b], rgbToHsb(previous).map(Math.floor));
    } else if (type === 'pick' && pickData) {
      const tool = ['colorPicker', 'colorPicker', 'Color Picker', CATEGORY] as const;
      recordMouseClick(...tool, 'object', pickData.objectUUID, pickData, null, { color }, 'pick object color');
    } else {
      recording.addStep('toolParameterChange', {
        title: 'Type in value.',
        description: `Type in ${color} value into the color picker input.`,
        category: CATEGORY,
        data: { ...this.#tool, parameters: { color }, ...(type === 'click' && { additionalData: this.#ofPicker }) },
      });
    }
  }

  #setChannels(model: 'rgb' | 'hsb', values: readonly number[], previous: readonly number[]): void {
    const { toolId, toolName } = this.#tool;
    const change = [nameChannels(model, values), nameChannels(model, previous), CHANNEL_LABELS] as const;
    recordToolParameterChange(toolId, toolName, CATEGORY, ...change, false, undefined, this.#ofPicker);
  }
}

/** A field of a tool's panel records its own button first; the tool "colorPicker" is the field of the selection. */
export function recordColorChange(
  change: ColorChangeData,
  toolId: string,
  toolName: string,
  phrase: string,
  pickerId: string,
): void {
  const { palletData, pickerData, prevColor } = change;
  const color = findChosenColor(change);
  if (!color || normalizeHex(color) === normalizeHex(prevColor)) return;
  if (toolId === 'colorPicker') {
    registerSelectionChangeIfNeeded();
    recordPressButton('objectColorPicker', 'Color Picker', phrase, undefined, CATEGORY);
  }
  const steps = new ColorSteps(toolId, toolName, pickerId);
  if (change.type === 'pallet' && palletData)
    steps.press(`pallet_${palletData.colorName}`, palletData.colorName, phrase);
  else if (pickerData) steps.mix(pickerData, color, prevColor);
  steps.press('colorPickerOK', 'OK', 'confirm color change', pickerData?.type === 'pick' ? { color } : undefined);
}

/** The same map applied twice in a row is one step. */
export function recordApplyMap({ id, label }: { id: string; label: string }, kind: string, category: string): void {
  const { buttonId, additionalData: last } = recording.tutorial?.getLastStepData()?.stepData ?? {};
  if (buttonId === 'applyMap' && isRecord(last) && last.type === kind && last.mapId === id) return;
  recording.addStep('pressToolButton', {
    title: `Click on ${label}.`,
    description: `Click ${label} button to apply ${kind}`,
    category,
    data: { buttonId: 'applyMap', buttonName: label, additionalData: { type: kind, mapId: id } },
  });
}

/** By island, the faces that were split off. */
export function recordUnwrappingSelection(islands: readonly (readonly number[])[]): void {
  recordPressToolButton('selectParts', 'Select and split parts', 'select parts to split', CATEGORY);
  recording.addStep('unwrappingSelection', {
    title: 'Select regions.',
    description: 'Click on highlighted regions to select it.',
    category: CATEGORY,
    data: { selection: islands.map((faces) => [...faces]) },
  });
  recordPressToolButton('splitSelectedParts', 'Split selected parts', 'split selected parts', CATEGORY);
}

type SeamEdges = { isLoop: false; selection: number[] } | { isLoop: true; loopEdgeId: number; loopFaceId: number };

function addSeamsStep(uuid: string, type: 'select' | 'deelect', edges: SeamEdges): void {
  recording.addStep('seamsEdit', {
    title: 'Select edges.',
    description: `Click on highlighted edges to ${type === 'select' ? 'add' : 'remove'} seam.`,
    category: CATEGORY,
    data: { type, ...edges, objectKey: recording.keyOf(uuid) },
  });
}

export function recordUnwrappingSeamsChange(before: SeamStates, after: SeamStates): void {
  for (const uuid of Services.threejsService.getSelectedObjectUUIDs()) {
    for (const [type, having, lacking] of [
      ['deelect', before, after],
      ['select', after, before],
    ] as const) {
      const selection = having[uuid]?.seamEdgeIds.filter((id) => !lacking[uuid]?.seamEdgeMap[id]) ?? [];
      if (selection.length > 0) addSeamsStep(uuid, type, { isLoop: false, selection });
    }
  }
}

export function recordSeamsLoopChange(uuid: string, isRemoved: boolean, loopEdgeId: number, loopFaceId: number): void {
  addSeamsStep(uuid, isRemoved ? 'deelect' : 'select', { isLoop: true, loopEdgeId, loopFaceId });
}

/** The profile's id is the index of the island. */
export function recordClickOnUnwrappedDetail(profileId: number, regionType: string, edgeId: number): void {
  recordPressToolButton('autoRotate', 'Auto rotate', 'select edge to rotate.', CATEGORY);
  recording.addStep('unwrappingMouseClickOnProfileDetail', {
    title: `Select ${regionType}.`,
    description: `Click on highlighted ${regionType} to select it.`,
    category: CATEGORY,
    data: { profileId, regionType, ...(regionType === 'edge' && { edgeId }) },
  });
}
