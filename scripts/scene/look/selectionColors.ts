import { Color, type ColorRepresentation } from 'three';
import { THREEkv } from '../../../kernel/base/namespace';
import { MaterialUtils } from '../../../kernel/materials/materialUtils';
import '../../../kernel/base/constants';
import '../../../kernel/materials/materialCopies';
import type { SceneGraph } from '../sceneGraph';

export interface SelectionColors {
  selectionColor: string;
  highlightColor: string;
  wireframeColor: string;
  backFaceColor: string;
}

type SelectionColorName = keyof SelectionColors;

/** The shared colours, which materials and helpers hold on to. */
const SHARED = {
  selectionColor: 'SELECTION_COLOR',
  highlightColor: 'HIGHLIGHT_COLOR',
  wireframeColor: 'WIREFRAME_COLOR',
  backFaceColor: 'BACK_FACE_COLOR',
} as const satisfies Record<SelectionColorName, keyof typeof THREEkv>;

const DEFAULTS: Readonly<Record<SelectionColorName, number>> = {
  selectionColor: 0xebd32e,
  highlightColor: 0xe5735a,
  wireframeColor: 0x3790a4,
  backFaceColor: 0xf032e6,
};

const VERTEX_CONTRAST = 0.2;

const parse = (color: ColorRepresentation) =>
  new Color(typeof color === 'string' && /^[\da-f]{6}$/i.test(color) ? `#${color}` : color);

/** Takes a colour without touching the objects there are; whoever calls refreshes them. */
export function setSelectionColor(graph: SceneGraph, name: SelectionColorName, value: ColorRepresentation): void {
  const color = parse(value);
  graph.helpers[name] = color;
  THREEkv[SHARED[name]].copy(color);
  if (name !== 'wireframeColor') return;
  const { r, g, b } = color;
  const shift = r + g + b > 0.5 ? -VERTEX_CONTRAST : VERTEX_CONTRAST;
  THREEkv.VERTEX_COLOR.setRGB(r + shift, g + shift, b + shift);
}

/** Takes all colours, from the preferences when given, and shows them on every object. */
export function initSelectionColors(graph: SceneGraph, preferences?: SelectionColors): void {
  for (const name of Object.keys(SHARED) as SelectionColorName[]) {
    setSelectionColor(graph, name, preferences?.[name] ?? DEFAULTS[name]);
    if (!preferences) continue;
    const { r, g, b } = graph.helpers[name];
    preferences[name] = MaterialUtils.RGB2HexString(r, g, b);
  }
  for (const child of graph.scene.children) {
    if ('updateSelectionColors' in child && typeof child.updateSelectionColors === 'function') {
      child.updateSelectionColors();
    }
  }
}
