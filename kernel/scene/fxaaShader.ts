import { Vector2 } from 'three';
import { pictureVertexShader } from './pictureVertexShader';

/**
 * Smooths jagged edges of the finished picture. Most pixels lie inside a surface: five looks tell, and they stay as
 * they are; along an edge a pixel takes the mean of its neighbours on the edge's line.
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
const float LOWEST_CONTRAST = 0.03;
const float CONTRAST_SHARE = 0.12;
const float LONGEST_REACH = 8.0;

float brightnessAt( vec2 offset ) {
	return dot( texture2D( tDiffuse, vUv + offset * resolution ).rgb, BRIGHTNESS );
}

void main() {
	vec4 middle = texture2D( tDiffuse, vUv );
	float center = dot( middle.rgb, BRIGHTNESS );
	float upperLeft = brightnessAt( vec2( -1.0, 1.0 ) );
	float upperRight = brightnessAt( vec2( 1.0, 1.0 ) );
	float lowerLeft = brightnessAt( vec2( -1.0, -1.0 ) );
	float lowerRight = brightnessAt( vec2( 1.0, -1.0 ) );
	float darkest = min( center, min( min( upperLeft, upperRight ), min( lowerLeft, lowerRight ) ) );
	float brightest = max( center, max( max( upperLeft, upperRight ), max( lowerLeft, lowerRight ) ) );
	gl_FragColor = middle;
	if ( brightest - darkest < max( LOWEST_CONTRAST, brightest * CONTRAST_SHARE ) ) return;

	vec2 along = vec2(
		( lowerLeft + lowerRight ) - ( upperLeft + upperRight ),
		( upperLeft + lowerLeft ) - ( upperRight + lowerRight )
	);
	float smaller = max( min( abs( along.x ), abs( along.y ) ), 0.01 );
	along = clamp( along / smaller, -LONGEST_REACH, LONGEST_REACH ) * resolution;
	vec4 near = 0.5 * (
		texture2D( tDiffuse, vUv - along / 6.0 ) + texture2D( tDiffuse, vUv + along / 6.0 )
	);
	vec4 wide = 0.5 * near + 0.25 * (
		texture2D( tDiffuse, vUv - along / 2.0 ) + texture2D( tDiffuse, vUv + along / 2.0 )
	);
	float reached = dot( wide.rgb, BRIGHTNESS );
	gl_FragColor = reached < darkest || reached > brightest ? near : wide;
}
`,
};
