import type { Texture } from '../files/pictures';
import type { SceneDescription } from '../texts/sceneDescription';
import type { EnvironmentMap } from './mapLight';
import type { Tree } from './tree';
import type { Triangles } from './triangles';

/** A description with all that was read and built for it. It travels to the threads without its arrays being copied. */
export interface Scene extends SceneDescription {
  triangles: Triangles;
  tree: Tree;
  /** Only where a material shows a wireframe. */
  creases: Uint8Array | undefined;
  /** Only for baking. */
  texelTriangles: Int32Array | undefined;
  /** By file name. */
  textures: Map<string, Texture>;
  environment: EnvironmentMap | undefined;
}
