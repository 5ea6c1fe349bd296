import type { Color } from 'three';
import { THREEkv } from '../base/namespace';
import '../base/constants';

export const toGlsl = (color: Color) =>
  `vec3( ${color
    .toArray()
    .map((value) => value.toFixed(6))
    .join(', ')} )`;

/** What every mesh program takes of the render buffers beside the library's own inputs. */
const VERTEX_INPUTS = /* glsl */ `
attribute vec3 barycentric;
attribute vec3 edgestates;
attribute float selection;
varying vec3 vBary;
flat varying vec3 vState;
flat varying float vSel;
`;

const VERTEX_PASS_ON = /* glsl */ `
	vBary = barycentric;
	vState = edgestates;
	vSel = selection;
`;

/**
 * Draws the editor's marks over a shaded surface: back faces, the brightness of selected objects, selected and
 * highlighted faces, and the triangle edges, which stay unlit so that their colours are exact.
 */
const OVERLAY = /* glsl */ `
uniform vec3 backColor;
uniform vec3 selectionLightColor;
uniform vec3 highlightLightColor;
uniform vec3 wireframeLightColor;
uniform float lightAmount;
uniform float wireframeThickness;
uniform int coloringState;
uniform int wireframe;
uniform int backColoring;
uniform int renderTriangles;

varying vec3 vBary;
flat varying vec3 vState;
flat varying float vSel;

const float NEUTRAL_LIGHT = 0.125;
const vec3 TUTORIAL_SELECT = ${toGlsl(THREEkv.TUTORIAL_HIGHLIGHT_COLOR_SELECT)};
const vec3 TUTORIAL_DESELECT = ${toGlsl(THREEkv.TUTORIAL_HIGHLIGHT_COLOR_DESELECT)};

vec3 faceMarkColor() {
	if ( vSel < 1.5 ) return selectionLightColor;
	if ( vSel < 2.5 ) return highlightLightColor;
	return vSel < 3.5 ? TUTORIAL_SELECT : TUTORIAL_DESELECT;
}

vec3 edgeColor( const in float state ) {
	if ( state < 2.5 ) return wireframeLightColor;
	if ( state < 3.5 ) return selectionLightColor;
	if ( state < 4.5 ) return highlightLightColor;
	return state < 5.5 ? TUTORIAL_SELECT : TUTORIAL_DESELECT;
}

float edgeCoverage( const in float height, const in float slope, const in float state ) {
	if ( state < 0.5 ) return 0.0;
	bool marked = state > 2.5;
	if ( ! marked && wireframe == 0 ) return 0.0;
	float strength = 1.0;
	if ( ! marked && state > 1.5 ) strength = renderTriangles == 1 ? 0.0 : 0.3;
	// Where triangles are only a few pixels high their lines would cover the surface.
	float room = 1.0 / max( slope, 1e-9 );
	if ( ! marked ) strength *= clamp( ( room - 2.0 ) / 6.0, renderTriangles == 1 ? 0.1 : 0.4, 1.0 );
	float halfWidth = 0.5 * wireframeThickness + ( marked ? 1.5 : 0.5 );
	return strength * clamp( halfWidth + 0.5 - height * room, 0.0, 1.0 );
}

vec4 drawOverlay( vec3 shaded, const in vec3 base, const in float alpha, const in vec3 surfaceNormal, const in vec3 eye ) {
	float facing = 0.7 + 0.3 * abs( dot( surfaceNormal, eye ) );
	if ( backColoring == 1 && ! gl_FrontFacing ) shaded = backColor * facing;

	bool marked = vSel > 0.5 && coloringState == 0;
	if ( coloringState == 0 ) shaded += ( base + 0.25 ) * ( lightAmount - NEUTRAL_LIGHT );
	if ( marked ) shaded = mix( shaded, faceMarkColor() * facing, 0.85 );

	float faceAlpha = renderTriangles == 1 ? alpha : ( marked ? 0.35 * alpha : 0.0 );
	vec4 result = vec4( shaded, faceAlpha );
	// Most triangles show no line.
	if ( wireframe == 0 && max( vState.x, max( vState.y, vState.z ) ) < 2.5 ) return result;

	vec3 state = coloringState == 0 ? vState : mix( vState, vec3( 1.0 ), step( 2.5, vState ) );
	vec3 dx = dFdx( vBary );
	vec3 dy = dFdy( vBary );
	vec3 slope = sqrt( dx * dx + dy * dy );
	for ( int pass = 0; pass < 2; pass ++ ) {
		for ( int k = 0; k < 3; k ++ ) {
			if ( ( state[ k ] > 2.5 ) != ( pass == 1 ) ) continue;
			float coverage = edgeCoverage( vBary[ k ], slope[ k ], state[ k ] );
			if ( coverage == 0.0 ) continue;
			result.rgb = result.a == 0.0 ? edgeColor( state[ k ] ) : mix( result.rgb, edgeColor( state[ k ] ), coverage );
			result.a = max( result.a, coverage * alpha );
		}
	}
	return result;
}
`;

const FRAGMENT_CALL = /* glsl */ `
	vec4 overlaid = drawOverlay( outgoingLight, diffuseColor.rgb, diffuseColor.a, normal, normalize( vViewPosition ) );
	if ( overlaid.a == 0.0 ) discard;
	outgoingLight = overlaid.rgb;
	diffuseColor.a = overlaid.a;
`;

/**
 * Of two faces that lie back to back in one place, as at a rim without thickness, the one that looks this way shows. A
 * parallel view spreads its depth evenly over so long a way that two steps of the buffer are some millimetres.
 */
const BACK_FACES_BEHIND = /* glsl */ `
	#ifdef USE_LOGARITHMIC_DEPTH_BUFFER
		if ( ! gl_FrontFacing ) gl_FragDepth += vIsPerspective == 0.0 ? 1.2e-7 : 1e-5;
	#endif
`;

/** Puts text beside a landmark of a library program, and fails when the library has moved it. */
export function insertAfter(source: string, landmark: string, text: string): string {
  if (!source.includes(landmark)) throw new Error(`The shading program has no "${landmark}" to add the overlay to.`);
  return source.replace(landmark, () => `${landmark}\n${text}`);
}

export function addOverlayToVertexStage(source: string): string {
  return insertAfter(insertAfter(source, '#include <common>', VERTEX_INPUTS), 'void main() {', VERTEX_PASS_ON);
}

export function addOverlayToFragmentStage(source: string): string {
  const declared = insertAfter(source, '#include <clipping_planes_pars_fragment>', OVERLAY);
  const sorted = insertAfter(declared, '#include <logdepthbuf_fragment>', BACK_FACES_BEHIND);
  return sorted.replace('#include <opaque_fragment>', () => `${FRAGMENT_CALL}\n#include <opaque_fragment>`);
}
