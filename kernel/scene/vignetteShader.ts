import { Color } from 'three';
import { pictureVertexShader } from './pictureVertexShader';

/** Tints the picture towards a colour, more strongly near its edges. */
export const VignetteShader = {
  name: 'VignetteShader',
  uniforms: {
    tDiffuse: { value: null },
    /** 0 leaves the picture as it is, 1 gives its corners the colour. */
    lightIntensity: { value: 0.6 },
    lightColor: { value: new Color(0xffffff) },
  },
  vertexShader: pictureVertexShader,
  fragmentShader: /* glsl */ `
uniform sampler2D tDiffuse;
uniform float lightIntensity;
uniform vec3 lightColor;
varying vec2 vUv;

void main() {
	vec4 texel = texture2D( tDiffuse, vUv );
	float edge = smoothstep( 0.25, 0.85, distance( vUv, vec2( 0.5 ) ) );
	gl_FragColor = vec4( mix( texel.rgb, lightColor, edge * lightIntensity ), texel.a );
}
`,
};
