import { MeshDepthMaterial } from 'three';

/**
 * Draws meshes into shadow maps. The views keep their depth on a logarithmic scale, but shadows are looked up on the
 * plain one: with the library's own material, everything in a lamp's cone would lie in shadow.
 */
export const shadowDepthMaterial = new MeshDepthMaterial();

shadowDepthMaterial.onBeforeCompile = (shader) => {
  shader.fragmentShader = shader.fragmentShader.replace('#include <logdepthbuf_fragment>', '');
};
