/*
 * Finds out which WebGL the browser really gives and turns that into the record the rest of the
 * editor reads. Detection asks a throwaway canvas for context types from newest to oldest,
 * compiles two small shaders on the first context it gets, and sums the outcome up as one level
 * number with a name. That level is paired with a function that asks for the same context type
 * again, and the record is built from the pair. The choice between 16-bit and 32-bit indices is
 * made once, when the record is created, and its buffer functions keep to it.
 */
import { Corvane } from '../root';
import type { WebGLRecord, WebGLSupportLevel } from './browserDetector';
import { noteWebGL } from './featureChecks';

type Context = WebGLRenderingContext | WebGL2RenderingContext;

interface WebGLSupport {
  level: WebGLSupportLevel;
  createContext(canvas: HTMLCanvasElement): Context | null;
}

/**
 * Keyed by the number that `describeLevel` works out: the version, plus 4 when the test shaders
 * compiled, so 6 is 2 + 4. A number without an entry gets the general name used there.
 */
const NAMES: Record<number, string> = {
  [-1]: 'WebGL not available',
  0: 'WebGL support unknown',
  1: 'WebGL 1.0',
  2: 'webGL 2.0',
  5: 'WebGL 1 with high precision shaders',
  6: 'WebGL 2 with high precision shaders',
};

/**
 * One extension of a list is enough for its feature. A name that is not a key here is taken for an
 * extension name itself.
 */
const EXTENSIONS: Record<string, string[]> = {
  uint32Indexes: ['OES_element_index_uint', 'MOZ_OES_element_index_uint', 'WEBKIT_OES_element_index_uint'],
};

const VERTEX_SHADER = `
precision highp float;
attribute vec3 position;
uniform mat4 model;
uniform mat4 view;
uniform mat4 projection;
varying vec3 place;
void main() {
  vec4 world = model * vec4(position, 1.0);
  place = world.xyz;
  gl_Position = projection * view * world;
}`;
const FRAGMENT_SHADER = `
precision highp float;
varying vec3 place;
void main() {
  float light = max(dot(normalize(place), normalize(vec3(0.3, 0.9, 0.5))), 0.2);
  gl_FragColor = vec4(vec3(light), 1.0);
}`;

type Flags = Partial<Omit<WebGLSupportLevel, 'level' | 'name'>>;

/**
 * Flags left out count as false, so an empty object gives level 0, "WebGL support unknown".
 */
function describeLevel(flags: Flags): WebGLSupportLevel {
  const known = {
    none: false,
    experimental: false,
    webGL1: false,
    webGL2: false,
    highPrecisionShaders: false,
    ...flags,
  };
  const version = known.webGL2 ? 2 : known.webGL1 ? 1 : 0;
  // `none` outranks the rest and gives -1. Otherwise WebGL 1 with working shaders gives 1 + 4 = 5,
  // and WebGL 2 without them stays 2.
  const level = known.none ? -1 : version + (known.highPrecisionShaders ? 4 : 0);
  const name = `${known.experimental ? 'Experimental - ' : ''}${NAMES[level] ?? 'Some WebGL features available'}`;
  return { ...known, level, name, toString: () => name } as WebGLSupportLevel;
}

/**
 * Answers the text of the failure, or undefined when the shader compiled and the context reports
 * no error.
 */
function shaderFailure(context: Context, kind: 'vertex' | 'fragment'): string | undefined {
  const isVertex = kind === 'vertex';
  const shader = context.createShader(isVertex ? context.VERTEX_SHADER : context.FRAGMENT_SHADER);
  if (!shader) return `WebGL error code ${context.getError()}`;
  context.shaderSource(shader, isVertex ? VERTEX_SHADER : FRAGMENT_SHADER);
  context.compileShader(shader);
  if (!context.getShaderParameter(shader, context.COMPILE_STATUS)) {
    return `WebGL error during test  ${kind} shader compilation. Details: ${context.getShaderInfoLog(shader)}`;
  }
  const code = context.getError();
  return code ? `WebGL error code ${code}` : undefined;
}

/** The browser frees a context late; a few forgotten ones would cost the viewport its own. */
const release = (context: Context | null) => context?.getExtension('WEBGL_lose_context')?.loseContext();

function detectLevel(): WebGLSupportLevel {
  // Without either class there is no WebGL at all, level -1. Classes without a context to be had
  // end at level 0 instead.
  if (!('WebGL2RenderingContext' in globalThis) && !('WebGLRenderingContext' in globalThis)) {
    return describeLevel({ none: true });
  }
  const canvas = document.createElement('canvas');
  // Newest first, because the first context obtained decides the level. One canvas serves for the
  // three attempts: a refused type leaves it free, while a granted one would bind it to that type.
  const types = ['webgl2', 'webgl', 'experimental-webgl'] as const;
  for (const type of types) {
    const context = canvas.getContext(type) as Context | null;
    if (!context) continue;
    noteWebGL(type === 'experimental-webgl');
    // A failed shader does not end the detection. It is logged and costs the 4 points for
    // precision, so WebGL 2 comes out as 2 instead of 6.
    const failures = [shaderFailure(context, 'vertex'), shaderFailure(context, 'fragment')].filter(Boolean);
    for (const failure of failures) Corvane.Log.error(failure);
    release(context);
    const level = describeLevel({
      webGL2: type === 'webgl2',
      webGL1: type !== 'webgl2',
      experimental: type === 'experimental-webgl',
      highPrecisionShaders: failures.length === 0,
    });
    Corvane.Log.debug(`Detected webGL support level (${level.level}) : ${level.name}`, { ...level });
    return level;
  }
  return describeLevel({});
}

export function createWebGLSupport(): WebGLSupport {
  const level = detectLevel();
  // Falls back to "webgl" when nothing was detected; `createContext` may then answer null.
  const type = level.webGL2 ? 'webgl2' : level.experimental ? 'experimental-webgl' : 'webgl';
  return { level, createContext: (canvas) => canvas.getContext(type) as Context | null };
}

/** Asks for features on a context of its own, which goes when the page does. */
function createFeatureProbe({ level, createContext }: WebGLSupport): (name: string) => boolean {
  // Created by the first question that needs it and shared by later ones. After `pagehide` it is
  // null again, so a page that comes back gets a new context with its next question.
  let context: Context | null = null;
  globalThis.addEventListener('pagehide', () => {
    release(context);
    context = null;
  });
  return (name) => {
    // 32-bit indices are part of WebGL 2 itself and not listed there as an extension, so a search
    // of the list would wrongly say no.
    if (name === 'uint32Indexes' && level.webGL2) return true;
    context ??= createContext(document.createElement('canvas'));
    if (!context) return false;
    const offered = context.getSupportedExtensions() ?? [];
    // The own-property check keeps a name such as "toString" from finding something inherited.
    const wanted = Object.hasOwn(EXTENSIONS, name) ? (EXTENSIONS[name] ?? []) : [name];
    return wanted.some((extension) => offered.includes(extension));
  };
}

const refuseIndexBuffer = () => {
  throw new Error('webG not supported. Index buffer not created');
};

export function createWebGLRecord(support: WebGLSupport, usable: boolean): WebGLRecord {
  const { level } = support;
  const common = { supportLevel: level, supportedFeaturesList: [] };
  if (!usable) {
    return {
      ...common,
      generalSupport: level.level > 0,
      supportForFeatures: Object.fromEntries(Object.keys(EXTENSIONS).map((name) => [name, false])),
      requireSegmentalDraws: false,
      isFeatureSupported: () => false,
      createIndexBuffer: refuseIndexBuffer,
      createIndexBufferFrom: refuseIndexBuffer,
    };
  }
  const isFeatureSupported = createFeatureProbe(support);
  // Decides both the buffer type and `requireSegmentalDraws`, which have to agree.
  const longIndices = isFeatureSupported('uint32Indexes');
  return {
    ...common,
    generalSupport: true,
    supportForFeatures: Object.fromEntries(Object.keys(EXTENSIONS).map((name) => [name, isFeatureSupported(name)])),
    requireSegmentalDraws: !longIndices,
    isFeatureSupported,
    // A 16-bit array wraps larger values without an error: 70000 would become 4464. Hence callers
    // have to heed `requireSegmentalDraws`.
    createIndexBuffer: (count) => (longIndices ? new Uint32Array(count) : new Uint16Array(count)),
    createIndexBufferFrom: (indices) => (longIndices ? Uint32Array.from(indices) : Uint16Array.from(indices)),
  };
}
