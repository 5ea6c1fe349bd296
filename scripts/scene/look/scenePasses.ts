import { ShaderPass } from 'three/addons/postprocessing/ShaderPass.js';
import { SMAAPass } from 'three/addons/postprocessing/SMAAPass.js';
import { CopyShader } from 'three/addons/shaders/CopyShader.js';
import { FXAAShader } from '../../../kernel/scene/fxaaShader';
import { VignetteShader } from '../../../kernel/scene/vignetteShader';

/** The steps that can follow the drawing of the scene; the render loop puts them together. */
export class ScenePasses {
  readonly vignette = new ShaderPass(VignetteShader);
  readonly fxaa = new ShaderPass(FXAAShader);
  readonly copy = new ShaderPass(CopyShader);
  #smaa: SMAAPass | undefined;

  /** Brings pictures of its own, so it is made when it is first wanted. */
  get smaa(): SMAAPass {
    this.#smaa ??= new SMAAPass();
    return this.#smaa;
  }
}
