/*
 * Builds the shader texts and puts them on THREEkv as the module loads. The mesh programs are the
 * library's own sources changed by text replacement: the lit ones get their light units adjusted,
 * the toon one also gets stepped light, and meshShader then adds the editor's overlay to both
 * stages. The basic, line and texture programs are written out whole. Because the changes hang on
 * exact pieces of library text, a new library release can affect them.
 */
import { ShaderChunk } from 'three';
import { THREEkv } from '../base/namespace';
import { addOverlayToFragmentStage, addOverlayToVertexStage, insertAfter } from './overlayShader';

/** The two source texts of a program. */
interface ShaderSource {
  vertexShader: string;
  fragmentShader: string;
}

/** A mesh program, whose texts are adapted to what the drawing context understands. */
export interface MeshShader extends ShaderSource {
  /**
   * The plain fields keep the full text; the getters give it as the present context can compile
   * it.
   */
  getVertexShader(): string;
  getFragmentShader(): string;
}

declare module '../base/namespace' {
  interface KernelMembers {
    BasicShader: ShaderSource;
    LineShader: ShaderSource;
    TextureShader: ShaderSource;
    PhongShader: MeshShader;
    LambertShader: MeshShader;
    PhysicalShader: MeshShader;
    ToonShader: MeshShader;
    MatcapShader: MeshShader;
  }
}

/** Without WebGL 2 nothing can be passed on uninterpolated. */
export function adaptToContext(source: string): string {
  // Turns flat varying float vSel into varying float vSel. Every "flat " in the text goes, even at
  // the end of a longer word, so added shader code should not use it otherwise.
  return THREEkv.IS_WEBGL_2 ? source : source.replaceAll('flat ', '');
}

function meshShader(vertexShader: string, fragmentShader: string): MeshShader {
  const shader: MeshShader = {
    vertexShader: addOverlayToVertexStage(vertexShader),
    fragmentShader: addOverlayToFragmentStage(fragmentShader),
    // Reads the field at the time of the call, so both a replaced text and the present value of
    // IS_WEBGL_2 count.
    getVertexShader: () => adaptToContext(shader.vertexShader),
    getFragmentShader: () => adaptToContext(shader.fragmentShader),
  };
  return shader;
}

/** Lights are set in units in which an intensity of 1 lights a white surface fully; the library divides by π. */
const OLD_LIGHT_UNITS = /* glsl */ `
	reflectedLight.directDiffuse *= PI;
	reflectedLight.indirectDiffuse *= PI;
	reflectedLight.directSpecular *= PI;
	reflectedLight.indirectSpecular *= PI;
`;

/**
 * Goes in where the lights have all been summed, so each sum is scaled once. A white surface that
 * squarely faces a light of intensity 1 gets 1/π from the library and 1 after this step.
 */
const inOldLightUnits = (source: string) => insertAfter(source, '#include <lights_fragment_end>', OLD_LIGHT_UNITS);

/** Two steps of light and a sharp highlight in place of smooth falloff. */
function stepLight(phongFragment: string): string {
  // Changes a copy of the library's chunk and leaves the shared one alone. The light has two
  // levels: a cosine of 0.7 gives 1, while 0.1 gives 0.55, as does a face turned away; fwidth
  // blurs the border at 0.4 by about a pixel. The highlight is on where the power reaches 0.5,
  // which for a shininess of 50 means within roughly 9.5 degrees. The searched texts must match
  // the library's to the letter, since replace leaves the source unchanged without a match.
  const lighting = ShaderChunk.lights_phong_pars_fragment
    .replace(
      'float dotNL = saturate( dot( geometryNormal, directLight.direction ) );',
      `float towardsLight = dot( geometryNormal, directLight.direction );
	float soft = fwidth( towardsLight );
	float dotNL = mix( 0.55, 1.0, smoothstep( 0.4 - soft, 0.4 + soft, towardsLight ) );`,
    )
    .replace(
      'BRDF_BlinnPhong( directLight.direction, geometryViewDir, geometryNormal, material.specularColor, material.specularShininess )',
      `material.specularColor * step( 0.5, pow( saturate( dot( geometryNormal, normalize( directLight.direction + geometryViewDir ) ) ), material.specularShininess ) )`,
    );
  // Puts the changed text in place of the include, which would otherwise bring in the shared
  // chunk. The function keeps replace from reading dollar signs in the text as patterns.
  return phongFragment.replace('#include <lights_phong_pars_fragment>', () => lighting);
}

THREEkv.PhongShader = meshShader(ShaderChunk.meshphong_vert, inOldLightUnits(ShaderChunk.meshphong_frag));
THREEkv.LambertShader = meshShader(ShaderChunk.meshlambert_vert, inOldLightUnits(ShaderChunk.meshlambert_frag));
THREEkv.PhysicalShader = meshShader(ShaderChunk.meshphysical_vert, inOldLightUnits(ShaderChunk.meshphysical_frag));
// Starts from the phong texts and not from the library's toon ones, so the steps are those of
// stepLight and no gradient picture is read.
THREEkv.ToonShader = meshShader(ShaderChunk.meshphong_vert, inOldLightUnits(stepLight(ShaderChunk.meshphong_frag)));
// Not wrapped in inOldLightUnits, because this program sums no lights and lacks the landmark. At
// half height the replaced shading gives 0.8 where the library has 0.5.
THREEkv.MatcapShader = meshShader(
  ShaderChunk.meshmatcap_vert,
  // Without a picture the library shades so darkly that the colour is hard to tell.
  ShaderChunk.meshmatcap_frag.replace('mix( 0.2, 0.8, uv.y )', 'mix( 0.45, 1.15, uv.y )'),
);

THREEkv.BasicShader = {
  vertexShader: /* glsl */ `
#include <common>
#include <color_pars_vertex>
#include <logdepthbuf_pars_vertex>
varying vec2 vN;
varying float nDotVP;

void main() {
	#include <color_vertex>
	vec3 e = normalize( vec3( modelViewMatrix * vec4( position, 1.0 ) ) );
	vec3 n = normalize( normalMatrix * normal );
	vec3 r = reflect( e, n );
	float m = 2.0 * sqrt( r.x * r.x + r.y * r.y + ( r.z + 1.0 ) * ( r.z + 1.0 ) );
	vN = r.xy / max( m, 1e-6 ) + 0.5;
	nDotVP = max( 0.0, dot( n, normalize( vec3( 0.1, 0.5, 0.9 ) ) ) );
	gl_Position = projectionMatrix * modelViewMatrix * vec4( position, 1.0 );
	#include <logdepthbuf_vertex>
}
`,
  fragmentShader: /* glsl */ `
uniform sampler2D tMatCap;
uniform float lightAmount;
uniform vec3 ink;
uniform float opacity;
uniform int computed;
#include <common>
#include <color_pars_fragment>
#include <logdepthbuf_pars_fragment>
varying vec2 vN;
varying float nDotVP;

void main() {
	float shade = 1.85 * lightAmount + 0.35 * nDotVP;
	vec3 base = ink;
	#ifdef USE_COLOR
		if ( computed == 1 ) base = vColor.rgb;
	#endif
	vec4 color = vec4( base + vec3( 0.35, 0.26, 0.1 ), 1.0 ) * shade;
	color = mix( color, texture2D( tMatCap, vN ), 0.05 );
	color.rgb += lightAmount - 0.05;
	#include <logdepthbuf_fragment>
	gl_FragColor = vec4( color.rgb, opacity );
}
`,
};

// Each vertex moves half the thickness along its lineNormal, so two vertices in one place with
// opposite normals span the full width, measured in the object's own units. A wireframe of 0 hides
// the lines altogether. The colour is chosen last for the selection, which therefore wins over
// objectMode and ink.
THREEkv.LineShader = {
  vertexShader: /* glsl */ `
#include <common>
#include <color_pars_vertex>
#include <logdepthbuf_pars_vertex>
uniform float thickness;
attribute float selection;
attribute vec2 lineNormal;
varying vec3 vPosition;
varying vec3 vNormal;
varying float vSel;

void main() {
	#include <color_vertex>
	vNormal = vec3( lineNormal * thickness * 0.5, 0.0 );
	vPosition = position + vNormal;
	vSel = selection;
	gl_Position = projectionMatrix * modelViewMatrix * vec4( vPosition, 1.0 );
	#include <logdepthbuf_vertex>
}
`,
  fragmentShader: /* glsl */ `
uniform float opacity;
uniform float lightAmount;
uniform vec3 ink;
uniform vec3 selectionColor1;
uniform vec3 selectionColor3;
uniform vec3 diffuse;
uniform int wireframe;
uniform bool objectMode;
#include <common>
#include <color_pars_fragment>
#include <logdepthbuf_pars_fragment>
varying float vSel;

void main() {
	if ( wireframe == 0 ) discard;
	vec3 color = ink;
	#ifdef USE_COLOR
		color += vColor.rgb;
	#endif
	if ( objectMode ) color = diffuse;
	if ( vSel > 0.5 ) color = vSel < 1.5 ? selectionColor1 : selectionColor3;
	#include <logdepthbuf_fragment>
	gl_FragColor = vec4( color + ( lightAmount - 0.125 ), opacity );
}
`,
};

// Shows the picture with its own colours and alpha, without light or opacity. The depth chunks
// keep its depth on the same scale as the other programs, so that they hide each other correctly.
THREEkv.TextureShader = {
  vertexShader: /* glsl */ `
#include <common>
#include <logdepthbuf_pars_vertex>
varying vec2 vUv;

void main() {
	vUv = uv;
	gl_Position = projectionMatrix * modelViewMatrix * vec4( position, 1.0 );
	#include <logdepthbuf_vertex>
}
`,
  fragmentShader: /* glsl */ `
uniform sampler2D texture1;
#include <common>
#include <logdepthbuf_pars_fragment>
varying vec2 vUv;

void main() {
	#include <logdepthbuf_fragment>
	gl_FragColor = texture2D( texture1, vUv );
}
`,
};
