/*
 * Describes the values of a material that are no maps, and how each is read from a mesh and
 * written to it. `slider`, `flag` and `color` make the storage part, and `row` joins it with the
 * types, resets and standard value. Reads come straight from the mesh's parameter and colour
 * arrays, whereas writes go through `Services.materialService`. Both sides convert, so callers
 * handle values only in the form of `Attributes`. `collectAttributes` runs a given reader over the
 * table to fill such an object.
 */
import { Color } from 'three';
import { THREEkv } from '../../../kernel/base/namespace';
import type { Mesh } from '../../../kernel/geometry/contracts';
import {
  COLORS_PER_SLOT,
  EMISSIVE,
  PARAMETER,
  PARAMETERS_PER_SLOT,
  SPECULAR,
} from '../../../kernel/materials/slotNumbers';
import { Services } from '../../core/services';
import type { SlotWriters } from '../slotWriters';
import { readParameter } from '../slotWriters';

/**
 * The lists in `TYPES` hold these `value` numbers, so a further type shows a setting only once it
 * is entered in that setting's list.
 */
export const materialTypes = [
  { value: 0, name: 'phong', label: 'Phong Material' },
  { value: 1, name: 'lambert', label: 'Lambert Material' },
  { value: 2, name: 'physical', label: 'Physical Material' },
  { value: 3, name: 'toon', label: 'Toon Material' },
  { value: 4, name: 'matcap', label: 'Matcap Material' },
] as const;

/** The types that take a setting or a kind of map. */
export const TYPES = {
  all: [0, 1, 2, 3, 4],
  lit: [0, 1, 2, 3],
  glossy: [0, 3],
  uneven: [0, 2, 3],
  mirroring: [0, 1],
  physical: [2],
  matcap: [4],
} as const satisfies Record<string, readonly number[]>;

/** The values of a material that are no maps. Colours are "#" and six digits, the opacity is in percent. */
export interface Attributes {
  /**
   * Each key here needs its row in `ATTRIBUTES`, since `collectAttributes` fills the object from
   * that table alone.
   */
  color: string;
  emissive: string;
  specular: string;
  opacity: number;
  shininess: number;
  roughness: number;
  metalness: number;
  bumpScale: number;
  normalScaleX: number;
  normalScaleY: number;
  reflectivity: number;
  refractivityEnabled: boolean;
  refractivity: number;
  /** 0 or 1, as `smoothShading`. */
  wireframe: number;
  wireframeColor: string;
  wireframeThickness: number;
  smoothShading: number;
}

export type AttributeName = keyof Attributes;
export type AttributeValue = Attributes[AttributeName];
export type ResetName = 'attributes' | 'maps' | 'material';
export type Range = readonly [min: number, max: number, step: number];

/** A colour field as tutorials name it. */
export interface Picker {
  id: string;
  label: string;
  description: string;
}

/** How a value lies in a slot, and with what it is edited: a slider, a picker, or else a switch. */
interface Storage {
  read(mesh: Mesh, slot: number): AttributeValue;
  write(mesh: Mesh, slot: number, value: AttributeValue): void;
  range?: Range;
  picker?: Picker;
}

export interface Attribute extends Storage {
  name: AttributeName;
  handler: string;
  types: readonly number[];
  /** Its name in recorded steps, where that is not its own. */
  label?: string;
  /**
   * `EditedMaterials.reset` puts back each attribute that lists the given name. An empty list, as
   * for `refractivityEnabled`, means that no reset touches the value directly.
   */
  resets: readonly ResetName[];
  /**
   * A function, so that standards taken from `THREEkv` are looked up when they are needed and not
   * when the table is built.
   */
  standard(): AttributeValue;
}

/**
 * Names of those writers that accept a value of this type. It lets the compiler refuse a row that
 * pairs, say, a slider with a colour's writer.
 */
type WriterOf<Value> = {
  [Name in keyof SlotWriters]: SlotWriters[Name] extends (mesh: Mesh, slot: number, value: Value) => void
    ? Name
    : never;
}[keyof SlotWriters];

/** Single precision would show 0.98 as 0.9800000190734863. */
const tidy = (value: number): number => Number(value.toPrecision(6));
const toText = (color: Color): string => `#${color.getHexString()}`;

/**
 * `scale` is the factor from the stored value to the shown one. With 100, as for the opacity, a
 * stored 0.35 is read in single precision, multiplied to about 34.9999994 and tidied to 35;
 * writing 35 divides it back to 0.35.
 */
const slider = (name: keyof typeof PARAMETER, writer: WriterOf<number>, range: Range, scale = 1): Storage => ({
  range,
  read: (mesh, slot) => tidy(readParameter(mesh, slot, name) * scale),
  write: (mesh, slot, value) => Services.materialService[writer](mesh, slot, Number(value) / scale),
});

/**
 * Only a stored 1 counts as on. `toValue` picks the form of the result, `Number` for 0 or 1 and
 * `Boolean` for a true boolean, and the panel later goes by that form when it converts input. The
 * writer gets a boolean in either case.
 */
const flag = (
  name: keyof typeof PARAMETER,
  writer: WriterOf<boolean>,
  toValue: typeof Number | typeof Boolean,
): Storage => ({
  read: (mesh, slot) => toValue(readParameter(mesh, slot, name) === 1),
  write: (mesh, slot, value) => Services.materialService[writer](mesh, slot, Boolean(value)),
});

/**
 * A numeric `offset` is the place of the colour within its slot's share of the colour array. The
 * wireframe colour is the exception, as it lies among the slot's parameters.
 */
function color(offset: number | 'wireframe', writer: WriterOf<Color>, subject: string, label = 'Color'): Storage {
  // `fromArray` takes three numbers in a row from the given start. For slot 2 and `EMISSIVE` that
  // start is 2 * `COLORS_PER_SLOT` + `EMISSIVE`.
  const read = (mesh: Mesh, slot: number) =>
    offset === 'wireframe'
      ? new Color().fromArray(mesh.getMaterialParameters(), slot * PARAMETERS_PER_SLOT + PARAMETER.wireframeColor)
      : new Color().fromArray(mesh.getMaterialColors(), slot * COLORS_PER_SLOT + offset);
  return {
    picker: { id: `colorpicker${subject}color`, label, description: `change ${subject} color` },
    read: (mesh, slot) => toText(read(mesh, slot)),
    write: (mesh, slot, value) => Services.materialService[writer](mesh, slot, new Color(String(value))),
  };
}

/**
 * `others` is spread last and therefore replaces what is derived here: `opacity` gets the handler
 * `opacityFinalized`, but `wireframe` brings its own `wireframeChanged`.
 */
function row(
  name: AttributeName,
  types: readonly number[],
  storage: Storage,
  resets: readonly ResetName[],
  standard: AttributeValue | (() => AttributeValue),
  others: Partial<Attribute> = {},
): Attribute {
  const readStandard = typeof standard === 'function' ? standard : () => standard;
  return { name, handler: `${name}Finalized`, types, ...storage, resets, standard: readStandard, ...others };
}

const SHARE: Range = [0, 1, 0.01];
const NORMAL_SCALE: Range = [-2, 2, 0.05];
/**
 * Shared by most rows, while some name a single reset instead: `roughness` goes back only with
 * 'attributes', `reflectivity` only with 'maps'.
 */
const PLAIN = ['attributes', 'material'] as const;
const RELIEF = ['maps', 'material'] as const;

/** The gate, the snapshot, the resets, the pick and auto-play all read this table. */
export const ATTRIBUTES: readonly Attribute[] = [
  row('color', TYPES.all, color(0, 'applyColor', 'material'), PLAIN, () => toText(THREEkv.DEFAULT_COLOR)),
  row('emissive', TYPES.lit, color(EMISSIVE, 'applyEmissive', 'emissive'), PLAIN, () =>
    toText(THREEkv.DEFAULT_EMISSIVE_COLOR),
  ),
  row('specular', TYPES.glossy, color(SPECULAR, 'applySpecular', 'specular'), PLAIN, () =>
    toText(THREEkv.DEFAULT_SPECULAR_COLOR),
  ),
  row('opacity', TYPES.all, slider('opacity', 'applyOpacity', [0, 100, 1], 100), PLAIN, 100),
  row('shininess', TYPES.glossy, slider('shininess', 'applyShininess', [0, 200, 1]), PLAIN, 50),
  row('roughness', TYPES.physical, slider('roughness', 'applyRoughness', SHARE), ['attributes'], 0.5),
  row('metalness', TYPES.physical, slider('metalness', 'applyMetalness', SHARE), ['attributes'], 0.5),
  row('bumpScale', TYPES.uneven, slider('bumpScale', 'applyBumpScale', [0, 10, 0.1]), RELIEF, 2, { label: 'Scale' }),
  row('normalScaleX', TYPES.uneven, slider('normalScaleX', 'applyNormalScaleX', NORMAL_SCALE), RELIEF, 1, {
    label: 'Scale X',
  }),
  row('normalScaleY', TYPES.uneven, slider('normalScaleY', 'applyNormalScaleY', NORMAL_SCALE), RELIEF, 1, {
    label: 'Scale Y',
  }),
  row('reflectivity', TYPES.lit, slider('reflectivity', 'applyReflectivity', SHARE), ['maps'], 0.5),
  row('refractivityEnabled', TYPES.mirroring, flag('refracts', 'applyRefractivityFlag', Boolean), [], false, {
    handler: 'toggleRefractivity',
    label: 'Refractivity',
  }),
  row('refractivity', TYPES.lit, slider('refractivity', 'applyRefractivity', SHARE), ['maps'], 0.98),
  row('wireframe', TYPES.all, flag('wireframe', 'applyWireframeVisibility', Number), PLAIN, 0, {
    handler: 'wireframeChanged',
  }),
  row(
    'wireframeColor',
    TYPES.all,
    color('wireframe', 'applyWireframeColor', 'wireframe', 'Wireframe Color'),
    PLAIN,
    () => toText(THREEkv.WIREFRAME_COLOR),
  ),
  row(
    'wireframeThickness',
    TYPES.all,
    slider('wireframeThickness', 'applyWireframeThickness', [0.5, 5, 0.1]),
    PLAIN,
    () => THREEkv.WIREFRAME_THICKNESS,
  ),
  row(
    'smoothShading',
    TYPES.all,
    flag('smoothShading', 'applySmoothShadingFlag', Number),
    PLAIN,
    () => Number(THREEkv.SMOOTH_RENDERING),
    { handler: 'smoothShadingChanged' },
  ),
];

/** Without the edges, of which the view has a say. */
export const OWN_ATTRIBUTES = ATTRIBUTES.filter(({ name }) => name !== 'wireframe');

/** Every attribute, with the value that the function has for it. */
export function collectAttributes(read: (attribute: Attribute) => AttributeValue): Attributes {
  // The cast holds only because the table has a row for every key. The compiler would not notice a
  // missing one, and its value would be undefined.
  const attributes = {} as Attributes;
  for (const attribute of ATTRIBUTES) Object.assign(attributes, { [attribute.name]: read(attribute) });
  return attributes;
}
