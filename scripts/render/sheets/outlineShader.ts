import { Vector2 } from 'three';
import { pictureVertexShader } from '../../../kernel/scene/pictureVertexShader';

/** Parallel faces have the same grey, so lines come from depth and normals: silhouettes, steps and creases over 30°. */
export const OutlineShader = {
  name: 'OutlineShader',
  uniforms: {
    tDiffuse: { value: null },
    tNormals: { value: null },
    tDepth: { value: null },
    /** A line reaches one such part of the picture to either side. */
    resolution: { value: new Vector2() },
    /** What the picture spans across and in depth, in units of the scene. */
    span: { value: new Vector2() },
  },
  vertexShader: pictureVertexShader,
  fragmentShader: /* glsl */ `
uniform sampler2D tDiffuse;
uniform sampler2D tNormals;
uniform sampler2D tDepth;
uniform vec2 resolution;
uniform vec2 span;
varying vec2 vUv;

const float CREASE = 0.86;
const float SMALLEST_STEP = 0.002;

vec3 normalAt( vec2 place ) {
	return normalize( texture2D( tNormals, place ).xyz * 2.0 - 1.0 );
}

float slopeOf( vec3 normal, vec2 direction ) {
	return abs( dot( normal.xy, direction ) ) / max( abs( normal.z ), 0.02 );
}

bool isLineTowards( vec2 direction, float depth, vec3 normal ) {
	vec2 place = vUv + direction / resolution;
	float otherDepth = texture2D( tDepth, place ).x;
	if ( depth == 1.0 || otherDepth == 1.0 ) return depth != otherDepth;
	vec3 otherNormal = normalAt( place );
	float bySlope = 1.5 * max( slopeOf( normal, direction ), slopeOf( otherNormal, direction ) ) * span.x / resolution.x;
	return dot( normal, otherNormal ) < CREASE || abs( depth - otherDepth ) * span.y > bySlope + SMALLEST_STEP;
}

void main() {
	float depth = texture2D( tDepth, vUv ).x;
	vec3 normal = normalAt( vUv );
	bool isLine = isLineTowards( vec2( 1.0, 0.0 ), depth, normal ) || isLineTowards( vec2( -1.0, 0.0 ), depth, normal )
		|| isLineTowards( vec2( 0.0, 1.0 ), depth, normal ) || isLineTowards( vec2( 0.0, -1.0 ), depth, normal );
	gl_FragColor = isLine ? vec4( 0.0, 0.0, 0.0, 1.0 ) : texture2D( tDiffuse, vUv );
}
`,
};
