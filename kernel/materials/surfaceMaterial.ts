/*
 * Builds the shader material of a slot from a shading model, which supplies the shader code, the
 * library's uniform sets, uniforms of its own and the names of its pictures. The constructor
 * merges these into one uniform table; the setters later write into that table and raise the
 * library's update flags. A picture lives in two places, a property and a uniform of the same
 * name, and setTexture keeps them in step. copy goes through the same steps with the present
 * values, and convertToThreeMaterial carries them over into a Phong material.
 */
import {
  Color,
  type ColorRepresentation,
  CubeTexture,
  DoubleSide,
  FrontSide,
  type IUniform,
  Matrix3,
  MeshPhongMaterial,
  MultiplyOperation,
  ShaderLib,
  ShaderMaterial,
  TangentSpaceNormalMap,
  type Texture,
  UniformsUtils,
  Vector2,
} from 'three';
import type { RenderingMode } from '../base/constants';
import { THREEkv } from '../base/namespace';
import type { KernelMaterial } from './contracts';
import '../base/constants';
import type { MeshShader } from './shaders';
import { shareTexture } from './texturesLoading';

export type TextureName = 'map' | 'bumpMap' | 'normalMap' | 'roughnessMap' | 'envMap' | 'matcap';

export interface MaterialOptions extends Partial<Record<TextureName, Texture | null>> {
  color?: ColorRepresentation;
  emissive?: ColorRepresentation;
  specular?: ColorRepresentation;
  backColor?: ColorRepresentation;
  wireframeColor?: ColorRepresentation;
  wireframe?: number;
  wireframeThickness?: number;
  lightAmount?: number;
  opacity?: number;
  shininess?: number;
  bumpScale?: number;
  normalScale?: Vector2;
  reflectivity?: number;
  refractivity?: number;
  roughness?: number;
  metalness?: number;
  visible?: boolean;
  vertexColors?: boolean | number;
}

/** What sets one shading model apart from the others. */
export interface ShadingModel {
  /** The library's uniform sets that the model starts from. */
  library: readonly (keyof typeof ShaderLib)[];
  shader: () => MeshShader;
  lit: boolean;
  /**
   * Also called with empty options, just to learn the names, so it must cope without values and
   * give the same names whatever the options hold.
   */
  uniforms: (options: MaterialOptions) => Record<string, unknown>;
  textures: readonly TextureName[];
}

const TRANSFORM_UNIFORMS: Partial<Record<TextureName, string>> = {
  map: 'mapTransform',
  bumpMap: 'bumpMapTransform',
  normalMap: 'normalMapTransform',
  roughnessMap: 'roughnessMapTransform',
};

/** Cube pictures are stored for a left-handed space. */
const CUBE_ROTATION = new Matrix3().set(-1, 0, 0, 0, 1, 0, 0, 0, 1);

/**
 * Makes a new Color each time, so no material writes into the editor's defaults. Only null and
 * undefined fall back: black given as 0 stays black.
 */
const colorOr = (given: ColorRepresentation | undefined, otherwise: Color) => new Color(given ?? otherwise);

/**
 * Switches are numbers for the shader. Unless options.wireframe is given, mode 'mesh' makes
 * wireframe 0 and renderTriangles 1, 'wireframe' makes them 1 and 0, and another mode 1 and 1,
 * which draws lines over faces.
 */
function sharedUniforms(options: MaterialOptions): Record<string, unknown> {
  return {
    diffuse: colorOr(options.color, THREEkv.DEFAULT_COLOR),
    backColor: colorOr(options.backColor, THREEkv.BACK_FACE_COLOR),
    lightAmount: options.lightAmount ?? THREEkv.DEFAULT_LIGHT_AMOUNT,
    selectionLightColor: THREEkv.SELECTION_COLOR.clone(),
    highlightLightColor: THREEkv.HIGHLIGHT_COLOR.clone(),
    wireframeLightColor: colorOr(options.wireframeColor, THREEkv.WIREFRAME_COLOR),
    opacity: options.opacity ?? 1,
    coloringState: 0,
    wireframe: options.wireframe ?? (THREEkv.RENDERING_MODE === 'mesh' ? 0 : 1),
    wireframeThickness: options.wireframeThickness ?? THREEkv.WIREFRAME_THICKNESS,
    backColoring: THREEkv.BACK_FACE_COLORING ? 1 : 0,
    renderTriangles: THREEkv.RENDERING_MODE === 'wireframe' ? 0 : 1,
  };
}

function copyValue(value: unknown): unknown {
  if (value instanceof Color || value instanceof Vector2 || value instanceof Matrix3) return value.clone();
  return value;
}

/** The material of one slot: a shading model of the library with the editor's marks drawn over it. */
export abstract class SurfaceMaterial extends ShaderMaterial implements KernelMaterial {
  /**
   * The renderer looks at these properties to decide which picture features to compile into the
   * shader, so a uniform alone would not be enough. They are only declared here; setTexture
   * creates those that the model uses.
   */
  declare map: Texture | null;
  declare bumpMap: Texture | null;
  declare normalMap: Texture | null;
  declare roughnessMap: Texture | null;
  declare envMap: Texture | null;
  declare matcap: Texture | null;
  declare normalMapType: typeof TangentSpaceNormalMap;
  declare combine: typeof MultiplyOperation;
  private readonly model: ShadingModel;

  constructor(model: ShadingModel, options: MaterialOptions) {
    super();
    this.model = model;
    // The model's values come second, so they win over a shared one of the same name.
    const own = { ...sharedUniforms(options), ...model.uniforms(options) };
    this.uniforms = this.buildUniforms(own);
    this.visible = options.visible ?? true;
    this.opacity = this.uniforms.opacity.value;
    this.vertexColors = Boolean(options.vertexColors);
    this.vertexShader = model.shader().getVertexShader();
    this.fragmentShader = model.shader().getFragmentShader();
    for (const name of model.textures) this.setTexture(name, options[name] ?? null);
    this.transparent = true;
    this.side = THREEkv.BACK_FACE_CULLING ? FrontSide : DoubleSide;
    this.polygonOffset = true;
    this.polygonOffsetFactor = 1;
    this.polygonOffsetUnits = 1;
    this.fog = false;
    this.depthWrite = true;
    // With lights on, the renderer writes the scene's lights into the uniforms, so a lit model
    // needs a library set that has them.
    this.lights = model.lit;
    if (model.lit) {
      this.normalMapType = TangentSpaceNormalMap;
      this.combine = MultiplyOperation;
    }
  }

  /** A new material with the same values, which shares nothing with this one. */
  override copy(): this {
    // Subclasses must be constructible without arguments; the defaults they start with are
    // overwritten below.
    const Constructor = this.constructor as new () => this;
    const copied = new Constructor();
    const own: Record<string, unknown> = {};
    for (const name of Object.keys({ ...sharedUniforms({}), ...this.model.uniforms({}) })) {
      own[name] = copyValue(this.uniforms[name].value);
    }
    copied.uniforms = copied.buildUniforms(own);
    copied.visible = this.visible;
    copied.opacity = this.opacity;
    copied.name = this.name;
    for (const name of this.model.textures) {
      const texture: Texture | null = this.uniforms[name].value;
      // The clone has a matrix of its own, so moving the picture on one material leaves the other
      // as it was.
      copied.setTexture(name, texture && shareTexture(texture));
    }
    copied.vertexColors = this.vertexColors;
    copied.depthWrite = this.depthWrite;
    copied.side = this.side;
    return copied;
  }

  /**
   * The library's clone would call copy on a new instance and pass the source, which this copy
   * does not take.
   */
  override clone(): this {
    return this.copy();
  }

  /** Called by the library before every draw, so that values written into uniforms and textures always show. */
  override onBeforeRender(): void {
    for (const name of this.model.textures) {
      const texture = this[name];
      if (texture?.matrixAutoUpdate) texture.updateMatrix();
    }
    this.uniformsNeedUpdate = true;
  }

  updateSelectionColors(): void {
    this.uniforms.backColor.value.copy(THREEkv.BACK_FACE_COLOR);
    this.uniforms.selectionLightColor.value.copy(THREEkv.SELECTION_COLOR);
    this.uniforms.highlightLightColor.value.copy(THREEkv.HIGHLIGHT_COLOR);
    this.uniforms.wireframeLightColor.value.copy(THREEkv.WIREFRAME_COLOR);
    this.needsUpdate = true;
  }

  setRenderingMode(mode: RenderingMode): void {
    this.uniforms.wireframe.value = mode === 'mesh' ? 0 : 1;
    this.uniforms.renderTriangles.value = mode === 'wireframe' ? 0 : 1;
    this.needsUpdate = true;
  }

  toggleColoringMode(on: boolean): void {
    this.uniforms.backColoring.value = on ? 1 : 0;
    this.needsUpdate = true;
  }

  setColor(color: Color): void {
    this.setUniform('diffuse', color);
  }

  /** The library's own material with the same look, for export. */
  convertToThreeMaterial(): MeshPhongMaterial {
    const value = <T>(name: string): T | undefined => this.uniforms[name]?.value;
    // Asks the model and not the uniform table, where the library sets can bring names that the
    // model never fills.
    const has = (name: string) => name in this.model.uniforms({});
    const converted = new MeshPhongMaterial({
      color: value<Color>('diffuse'),
      opacity: value<number>('opacity'),
      flatShading: !THREEkv.SMOOTH_RENDERING,
      vertexColors: this.vertexColors,
    });
    if (has('emissive')) converted.emissive.copy(this.uniforms.emissive.value);
    if (has('specular')) {
      converted.specular.copy(this.uniforms.specular.value);
      converted.shininess = this.uniforms.shininess.value;
    }
    if (has('bumpScale')) converted.bumpScale = this.uniforms.bumpScale.value;
    for (const name of ['map', 'bumpMap', 'normalMap', 'envMap'] as const) {
      if (this.model.textures.includes(name)) converted[name] = this[name];
    }
    return converted;
  }

  /**
   * Stores the value itself, not a copy: a Color handed to setColor and changed later changes the
   * material too. The name must be in the table already, or the assignment throws.
   */
  protected setUniform(name: string, value: unknown): void {
    this.uniforms[name].value = value;
    this.needsUpdate = true;
  }

  protected setTexture(name: TextureName, texture: Texture | null): void {
    this[name] = texture;
    this.uniforms[name].value = texture;
    if (texture) {
      // The renderer does not upload a texture at version 0, so it is raised once. Others, such as
      // the clones from shareTexture, are left alone, as a raise would upload their picture again.
      if (texture.version === 0) texture.needsUpdate = true;
      const transform = TRANSFORM_UNIFORMS[name];
      if (transform) {
        texture.updateMatrix();
        // The uniform holds the matrix object itself, so updateMatrix in onBeforeRender reaches
        // the shader without a new assignment.
        this.uniforms[transform] = { value: texture.matrix };
      }
      if (name === 'envMap' && texture instanceof CubeTexture) this.uniforms.envMapRotation.value = CUBE_ROTATION;
    }
    this.needsUpdate = true;
  }

  /**
   * The order counts: own values replace those of the library, which merge has cloned, and picture
   * entries start as null until setTexture fills them.
   */
  private buildUniforms(own: Record<string, unknown>): Record<string, IUniform> {
    const uniforms: Record<string, IUniform> = UniformsUtils.merge(
      this.model.library.map((name) => ShaderLib[name].uniforms),
    );
    for (const [name, value] of Object.entries(own)) uniforms[name] = { value };
    for (const name of this.model.textures) uniforms[name] = { value: null };
    return uniforms;
  }
}
