import { Color, ShaderMaterial } from 'three';
import '../base/constants';
import { MaterialUtils } from './materialUtils';

declare module './materialUtils' {
  interface MaterialUtilsMembers {
    /** Round points, each with its own `color` and its `size` in pixels. */
    pointsMaterial(): ShaderMaterial;
    /** One plain colour: the uniforms `diffuse` and `opacity`. */
    shaderBasicMaterial(): ShaderMaterial;
  }
}

MaterialUtils.pointsMaterial = () =>
  new ShaderMaterial({
    transparent: true,
    vertexColors: true,
    uniforms: { opacity: { value: 1 } },
    vertexShader: /* glsl */ `
#include <common>
#include <color_pars_vertex>
#include <logdepthbuf_pars_vertex>
attribute float size;

void main() {
	#include <color_vertex>
	vec4 place = modelViewMatrix * vec4( position, 1.0 );
	// Nearer by its radius: a surface seen at an angle would hide half of the point that lies on it.
	float reach = 0.002 * size / projectionMatrix[ 1 ][ 1 ];
	if ( isPerspectiveMatrix( projectionMatrix ) ) place.xyz *= 1.0 - reach;
	else place.z += reach;
	gl_Position = projectionMatrix * place;
	gl_PointSize = size;
	#include <logdepthbuf_vertex>
}
`,
    fragmentShader: /* glsl */ `
uniform float opacity;
#include <common>
#include <color_pars_fragment>
#include <logdepthbuf_pars_fragment>

void main() {
	if ( distance( gl_PointCoord, vec2( 0.5 ) ) > 0.5 ) discard;
	#include <logdepthbuf_fragment>
	gl_FragColor = vec4( vColor.rgb, opacity );
}
`,
  });

MaterialUtils.shaderBasicMaterial = () =>
  new ShaderMaterial({
    uniforms: { diffuse: { value: new Color(0xffffff) }, opacity: { value: 1 } },
    vertexShader: /* glsl */ `
#include <common>
#include <logdepthbuf_pars_vertex>

void main() {
	gl_Position = projectionMatrix * modelViewMatrix * vec4( position, 1.0 );
	#include <logdepthbuf_vertex>
}
`,
    fragmentShader: /* glsl */ `
uniform vec3 diffuse;
uniform float opacity;
#include <common>
#include <logdepthbuf_pars_fragment>

void main() {
	#include <logdepthbuf_fragment>
	gl_FragColor = vec4( diffuse, opacity );
}
`,
  });
