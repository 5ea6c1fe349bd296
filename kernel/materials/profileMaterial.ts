import { Vector2 } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import type { RenderingMode } from '../base/constants';
import { THREEkv } from '../base/namespace';
import './lineUniforms';
import { MaterialUtils } from './materialUtils';
import { insertAfter } from './overlayShader';
import { adaptToContext } from './shaders';

declare module './materialUtils' {
  interface MaterialUtilsMembers {
    /** The wide lines of a sketch, for a canvas of this size in pixels. */
    profileMaterial(width: number, height: number): ProfileMaterial;
    createLineMaterialCopy(material: ProfileMaterial): ProfileMaterial;
  }
}

const LINE_WIDTH = 2.5;

const VERTEX_INPUTS = /* glsl */ `
attribute float selection;
flat varying float vSel;
`;

const MARKS = /* glsl */ `
uniform vec3 selectionLightColor;
uniform vec3 highlightLightColor;
uniform vec3 tutorialSelectColor;
uniform vec3 tutorialDeselectColor;
uniform float lightAmount;
uniform float selected;
uniform int coloringState;
flat varying float vSel;

vec3 markLine( vec3 color ) {
	if ( coloringState != 0 ) return color;
	if ( vSel > 3.5 ) return tutorialDeselectColor;
	if ( vSel > 2.5 ) return tutorialSelectColor;
	if ( vSel > 1.5 ) return highlightLightColor;
	if ( vSel > 0.5 ) return selectionLightColor;
	return mix( color, selectionLightColor, 0.45 * selected ) + 0.5 * ( lightAmount - 0.125 );
}
`;

/** Draws the segments of a sketch in their own colours and shows which are selected, pointed at or asked for. */
export class ProfileMaterial extends LineMaterial {
  constructor() {
    super({ vertexColors: true, linewidth: LINE_WIDTH, transparent: true });
    this.uniforms.selectionLightColor.value.copy(THREEkv.SELECTION_COLOR);
    this.uniforms.highlightLightColor.value.copy(THREEkv.HIGHLIGHT_COLOR);
    this.uniforms.tutorialSelectColor = { value: THREEkv.TUTORIAL_HIGHLIGHT_COLOR_SELECT };
    this.uniforms.tutorialDeselectColor = { value: THREEkv.TUTORIAL_HIGHLIGHT_COLOR_DESELECT };
    this.uniforms.coloringState = { value: 0 };
    const vertex = insertAfter(this.vertexShader, '#include <common>', VERTEX_INPUTS);
    const fragment = insertAfter(this.fragmentShader, '#include <common>', MARKS);
    this.vertexShader = adaptToContext(insertAfter(vertex, 'void main() {', 'vSel = selection;'));
    this.fragmentShader = adaptToContext(
      insertAfter(fragment, '#include <color_fragment>', 'diffuseColor.rgb = markLine( diffuseColor.rgb );'),
    );
  }

  /** A new material with the same look. */
  override copy(): this {
    const copied = new ProfileMaterial();
    for (const name of ['opacity', 'lightAmount', 'selected', 'wireframe', 'linewidth', 'objectMode']) {
      copied.uniforms[name].value = this.uniforms[name].value;
    }
    copied.uniforms.ink.value.copy(this.uniforms.ink.value);
    copied.resolution = this.resolution;
    copied.visible = this.visible;
    copied.depthTest = this.depthTest;
    return copied as this;
  }

  override clone(): this {
    return this.copy();
  }

  override onBeforeRender(): void {
    this.uniformsNeedUpdate = true;
  }

  updateSelectionColors(): void {
    this.uniforms.selectionLightColor.value.copy(THREEkv.SELECTION_COLOR);
    this.uniforms.highlightLightColor.value.copy(THREEkv.HIGHLIGHT_COLOR);
  }

  setRenderingMode(mode: RenderingMode): void {
    this.uniforms.wireframe.value = mode === 'mesh' ? 0 : 1;
  }
}

MaterialUtils.profileMaterial = (width, height) => {
  const material = new ProfileMaterial();
  material.resolution = new Vector2(width, height);
  return material;
};

MaterialUtils.createLineMaterialCopy = (material) => material.copy();
