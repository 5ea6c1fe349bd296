import { Vector2 } from 'three';
import { pictureVertexShader } from './pictureVertexShader';

/**
 * Smooths the hard steps that are left in the finished picture. Edges that the samples have smoothed already show
 * shades between their two sides, and stay as they are; so do lines of one pixel, which would only grow wider.
 */
export const FXAAShader = {
  name: 'FXAAShader',
  uniforms: {
    tDiffuse: { value: null },
    /** The size of a pixel as a share of the picture. */
    resolution: { value: new Vector2(1 / 1024, 1 / 512) },
  },
  vertexShader: pictureVertexShader,
  fragmentShader: /* glsl */ `
uniform sampler2D tDiffuse;
uniform vec2 resolution;
varying vec2 vUv;

const vec3 BRIGHTNESS = vec3( 0.299, 0.587, 0.114 );
const float LOWEST_CONTRAST = 0.2;
const float SAME_SHADE = 0.1;

float brightnessAt( float x, float y ) {
	return dot( texture2D( tDiffuse, vUv + vec2( x, y ) * resolution ).rgb, BRIGHTNESS );
}

void main() {
	gl_FragColor = texture2D( tDiffuse, vUv );
	float center = dot( gl_FragColor.rgb, BRIGHTNESS );
	vec4 sides = vec4( brightnessAt( -1.0, 0.0 ), brightnessAt( 1.0, 0.0 ), brightnessAt( 0.0, -1.0 ), brightnessAt( 0.0, 1.0 ) );
	vec4 steps = abs( sides - center );
	float contrast = max( max( steps.x, steps.y ), max( steps.z, steps.w ) );
	if ( contrast < LOWEST_CONTRAST ) return;

	vec4 isOtherSide = step( 0.5 * contrast, steps );
	vec4 between = abs( steps / contrast - isOtherSide );
	if ( max( max( between.x, between.y ), max( between.z, between.w ) ) > SAME_SHADE ) return;
	// The corner of a step has the other side once beside it and once above or below.
	if ( isOtherSide.x + isOtherSide.y != 1.0 || isOtherSide.z + isOtherSide.w != 1.0 ) return;

	vec2 across = vec2( isOtherSide.y - isOtherSide.x, isOtherSide.w - isOtherSide.z );
	gl_FragColor = texture2D( tDiffuse, vUv + 0.15 * across * resolution );
}
`,
};
