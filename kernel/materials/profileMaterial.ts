/*
 * Draws the segments of a sketch as wide lines by changing the programs of the library's
 * LineMaterial. The vertex stage fetches the ends, colours and mark of a segment from an integer
 * texture by vertex number; the fragment stage rounds the caps and lets a mark override the
 * segment's own colour. The constructor patches both texts and adds the uniforms they need. The
 * segments uniform starts empty and has to be given its texture before lines can show. Loading the
 * module also fills in two makers on MaterialUtils.
 */
import { Color, Vector2 } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { PLAIN_LINES, type RenderingMode } from '../base/constants';
import { THREEkv } from '../base/namespace';
import { SEGMENT_ROW } from '../geometry/sketch/segmentTexture';
import './lineUniforms';
import { MaterialUtils } from './materialUtils';
import { insertAfter, toGlsl } from './overlayShader';

declare module './materialUtils' {
  interface MaterialUtilsMembers {
    /** The wide lines of a sketch, for a canvas of this size in pixels. */
    profileMaterial(width: number, height: number): ProfileMaterial;
    createLineMaterialCopy(material: ProfileMaterial): ProfileMaterial;
  }
}

/**
 * In pixels of the resolution. On a canvas 1000 pixels high, a segment that spans 0.5 of the
 * screen's −1 to 1 range is 250 pixels long, and PASS_PLACE gives it a vHalfLength of 0.5 × 0.5 ×
 * 1000 / 2.5 = 100 half widths of 1.25 pixels each.
 */
const LINE_WIDTH = 2.5;

/**
 * In place of an instance for each segment. A segment is one rectangle with room for its round caps; `position` and `uv`
 * are the corners as the library's program expects them.
 */
const READ_SEGMENT = /* glsl */ `
uniform highp usampler2D segments;
flat varying float vSel;
flat varying float vHalfLength;
varying vec3 vPlace;
vec3 instanceStart, instanceEnd, instanceColorStart, instanceColorEnd, corner;
#define position corner
#define uv corner.xy

vec3 unpackColor( const in uint packed ) {
	return vec3( uvec3( packed, packed >> 8, packed >> 16 ) & 255u ) / 255.0;
}

void readSegment() {
	int segment = gl_VertexID / 6;
	int place = gl_VertexID - 6 * segment;
	ivec2 texel = ivec2( 2 * segment % ${SEGMENT_ROW}, 2 * segment / ${SEGMENT_ROW} );
	uvec4 start = texelFetch( segments, texel, 0 );
	uvec4 end = texelFetch( segments, texel + ivec2( 1, 0 ), 0 );
	instanceStart = uintBitsToFloat( start.xyz );
	instanceEnd = uintBitsToFloat( end.xyz );
	instanceColorStart = unpackColor( start.w );
	instanceColorEnd = unpackColor( end.w );
	vSel = float( start.w >> 24 );
	bool isLeft = place == 0 || place == 1 || place == 3;
	bool isEnd = place == 0 || place == 2 || place == 5;
	corner = vec3( isLeft ? - 1.0 : 1.0, isEnd ? 2.0 : - 1.0, 0.0 );
}
`;

/** Lengths count in half widths of the line. The last factor keeps them straight on the screen, whatever the depth. */
const PASS_PLACE = /* glsl */ `
	vec2 along = ( ndcEnd.xy - ndcStart.xy ) * vec2( aspect, 1.0 );
	vHalfLength = 0.5 * length( along ) * resolution.y / linewidth;
	vPlace = vec3( corner.x, ( 1.0 + vHalfLength ) * ( corner.y > 0.0 ? 1.0 : - 1.0 ), 1.0 ) * clip.w;
`;

/** The library's program rounds the caps off, which begin at 1 for it. */
const FIND_CAP = /* glsl */ `
flat varying float vHalfLength;
varying vec3 vPlace;
vec2 placeInCap;
#define vUv placeInCap

void findCap() {
	float beyond = abs( vPlace.y / vPlace.z ) - vHalfLength;
	placeInCap = vec2( vPlace.x / vPlace.z, beyond > 0.0 ? 1.0 + beyond : 0.0 );
}
`;

/**
 * The mark arrives as a float, so the tests lie halfway between whole numbers: 1 is selected, 2
 * highlighted, 3 and 4 the tutorial's two colours. A coloringState other than 0 shows the line's
 * own colour without marks or brightening. For unmarked lines a lightAmount of 0.125 is neutral,
 * and a selected value of 1 mixes in 45 % of the selection colour.
 */
const MARKS = /* glsl */ `
uniform vec3 selectionLightColor;
uniform vec3 highlightLightColor;
uniform vec3 tutorialSelectColor;
uniform vec3 tutorialDeselectColor;
uniform float lightAmount;
uniform float selected;
uniform int coloringState;
uniform vec3 plainLineColor;
flat varying float vSel;

/** A plain line that was drawn on white would be as dark as a dark floor. */
vec3 showPlainLine( vec3 color ) {
	return distance( color, ${toGlsl(new Color(PLAIN_LINES.onLight))} ) < 0.001 ? plainLineColor : color;
}

vec3 markLine( vec3 ownColor ) {
	vec3 color = showPlainLine( ownColor );
	if ( coloringState != 0 ) return color;
	if ( vSel > 3.5 ) return tutorialDeselectColor;
	if ( vSel > 2.5 ) return tutorialSelectColor;
	if ( vSel > 1.5 ) return highlightLightColor;
	if ( vSel > 0.5 ) return selectionLightColor;
	return mix( color, selectionLightColor, 0.45 * selected ) + 0.5 * ( lightAmount - 0.125 );
}
`;

/**
 * Each addition goes into the text that already holds the earlier ones, and only the first match
 * of a landmark is used. An addition must therefore not contain a landmark that comes later in the
 * list.
 */
const insertAll = (source: string, texts: Record<string, string>) =>
  Object.entries(texts).reduce((text, [landmark, addition]) => insertAfter(text, landmark, addition), source);

/** Draws the segments of a sketch in their own colours and shows which are selected, pointed at or asked for. */
export class ProfileMaterial extends LineMaterial {
  constructor() {
    // Vertex colours switch on the library's colour code, which reads the instanceColorStart and
    // instanceColorEnd that readSegment fills.
    super({ vertexColors: true, linewidth: LINE_WIDTH, transparent: true });
    // These two uniforms must exist already, as the constructor copies into them and does not add
    // them. Being copies, they follow a later change of the shared colours only through
    // updateSelectionColors.
    this.uniforms.selectionLightColor.value.copy(THREEkv.SELECTION_COLOR);
    this.uniforms.highlightLightColor.value.copy(THREEkv.HIGHLIGHT_COLOR);
    // Here the shared colour object itself is the value, so changing it in place reaches this
    // material without another call.
    this.uniforms.tutorialSelectColor = { value: THREEkv.TUTORIAL_HIGHLIGHT_COLOR_SELECT };
    this.uniforms.tutorialDeselectColor = { value: THREEkv.TUTORIAL_HIGHLIGHT_COLOR_DESELECT };
    this.uniforms.plainLineColor = { value: THREEkv.PLAIN_LINE_COLOR };
    this.uniforms.coloringState = { value: 0 };
    // Must be an unsigned integer texture with two texels a segment, start and then end. Six
    // vertices make a segment: vertex 8 is corner 2 of segment 1 and reads texel 2 and the one
    // after it. The top byte of the start texel's w is the mark, the lower three are the colour.
    this.uniforms.segments = { value: null };
    // READ_SEGMENT declares variables with these same names, and the program would not compile
    // with both.
    const vertex = this.vertexShader.replaceAll(/attribute vec3 instance\w+;/g, '');
    // readSegment has to run first in main, because the library's code reads the variables it
    // fills. PASS_PLACE waits for the final clip position, whose w it multiplies by.
    this.vertexShader = insertAll(vertex, {
      '#include <common>': READ_SEGMENT,
      'void main() {': 'readSegment();',
      'gl_Position = clip;': PASS_PLACE,
    });
    // findCap must set placeInCap before the library tests vUv for the round ends. The marks come
    // after the vertex colour has been applied, or that colour would tint them.
    this.fragmentShader = insertAll(this.fragmentShader, {
      '#include <common>': FIND_CAP + MARKS,
      'void main() {': 'findCap();',
      '#include <color_fragment>': 'diffuseColor.rgb = markLine( diffuseColor.rgb );',
    });
  }

  /** A new material with the same look. */
  override copy(): this {
    // Unlike the library's copy, this takes no source and leaves the present material as it is.
    // The new one starts without a segments texture and with coloringState 0.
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

  /**
   * The library's clone calls copy on a fresh instance with the old one as argument. As copy
   * ignores arguments here, that would return the defaults.
   */
  override clone(): this {
    return this.copy();
  }

  override onBeforeRender(): void {
    // The library skips the upload when the same material is drawn again, and clears this flag
    // after each use. Setting it each time lets uniforms that change between two objects take
    // effect.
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
  // The width is divided by this height, so it has to match the canvas: with 1000 set on a canvas
  // 2000 pixels high, lines come out 5 pixels wide instead of 2.5.
  material.resolution = new Vector2(width, height);
  return material;
};

MaterialUtils.createLineMaterialCopy = (material) => material.copy();
