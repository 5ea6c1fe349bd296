// One name of each is enough: what the other bundles use of a package lies in the same chunk.
export { Object3D } from 'three';
export { MeshBVH } from 'three-mesh-bvh';
