/** One triangle that covers the view; the film's first row lies at its bottom. */
const VERTEX_SHADER = `#version 300 es
out vec2 place;
void main() {
  place = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
  gl_Position = vec4(place * 2.0 - 1.0, 0.0, 1.0);
}`;

const FRAGMENT_SHADER = `#version 300 es
precision highp float;
uniform highp sampler2D film;
in vec2 place;
out vec4 color;
void main() {
  color = texture(film, place);
}`;

interface FilmPixels {
  width: number;
  height: number;
  hasAlpha: boolean;
  values: Float32Array;
}

function setUp(gl: WebGL2RenderingContext): void {
  const program = gl.createProgram();
  const sources = { [gl.VERTEX_SHADER]: VERTEX_SHADER, [gl.FRAGMENT_SHADER]: FRAGMENT_SHADER };
  for (const [kind, source] of Object.entries(sources)) {
    const shader = gl.createShader(Number(kind));
    if (!shader) return;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  // biome-ignore lint/correctness/useHookAtTopLevel: WebGL's own name, no hook
  gl.useProgram(program);
  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
  for (const name of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) gl.texParameteri(gl.TEXTURE_2D, name, gl.NEAREST);
  for (const name of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(gl.TEXTURE_2D, name, gl.CLAMP_TO_EDGE);
}

/** Turns films of floating-point numbers into pictures on the graphics card: they are too large to be converted here. */
export class FilmPainter {
  readonly #canvas = document.createElement('canvas');
  readonly #gl = this.#canvas.getContext('webgl2', {
    preserveDrawingBuffer: true,
    alpha: true,
    antialias: false,
    depth: false,
  });
  readonly #listeners = new AbortController();

  constructor() {
    const gl = this.#gl;
    if (!gl) return;
    const { signal } = this.#listeners;
    // Without this the browser would never give a lost context back.
    this.#canvas.addEventListener('webglcontextlost', (event) => event.preventDefault(), { signal });
    this.#canvas.addEventListener('webglcontextrestored', () => setUp(gl), { signal });
    setUp(gl);
  }

  paint({ width, height, hasAlpha, values }: FilmPixels, target: HTMLCanvasElement): void {
    const gl = this.#gl;
    if (!gl || gl.isContextLost()) return;
    if (this.#canvas.width !== width || this.#canvas.height !== height) Object.assign(this.#canvas, { width, height });
    gl.viewport(0, 0, width, height);
    const [storage, format] = hasAlpha ? [gl.RGBA32F, gl.RGBA] : [gl.RGB32F, gl.RGB];
    gl.texImage2D(gl.TEXTURE_2D, 0, storage, width, height, 0, format, gl.FLOAT, values);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    Object.assign(target, { width, height }).getContext('2d')?.drawImage(this.#canvas, 0, 0);
  }

  /** A page may hold only a few contexts; past that the browser takes the oldest, which is the editor's own. */
  dispose(): void {
    this.#listeners.abort();
    this.#gl?.getExtension('WEBGL_lose_context')?.loseContext();
  }
}
