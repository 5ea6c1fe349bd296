import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { encode } from 'fast-png';
import type { BufferGeometry } from 'three';
import { writePly } from '../scripts/render/plyExporter';
import { findFreePort } from '../src/servers/localServer';
import { rendererEnvironment, rendererUrl } from '../src/servers/renderBackend';
import { buildRenderBackend } from '../tools/build/renderBackend';
import { writeExr } from '../tools/hdri/writeExr';

export type Lines = Record<string, string | number | readonly number[]>;

/** Property lines under a common prefix. */
export const lines = (prefix: string, values: Lines) =>
  Object.entries(values)
    .map(([key, value]) => `${prefix}.${key} = ${[value].flat().join(' ')}\n`)
    .join('');

export class Frame {
  constructor(
    readonly width: number,
    readonly convergence: number,
    readonly pixels: Float32Array,
    readonly channels: number,
  ) {}

  /** One channel of a patch, given in shares of the film from its bottom left corner. */
  patch(channel = 0, [left, right] = [0, 1], [bottom, top] = [0, 1]): number[] {
    const height = this.pixels.length / this.channels / this.width;
    const values: number[] = [];
    for (let row = Math.round(bottom * height); row < Math.round(top * height); row++) {
      for (let column = Math.round(left * this.width); column < Math.round(right * this.width); column++) {
        values.push(this.pixels[(row * this.width + column) * this.channels + channel]);
      }
    }
    return values;
  }

  mean(channel = 0, across?: [number, number], upwards?: [number, number]): number {
    const values = this.patch(channel, across, upwards);
    return values.reduce((sum, value) => sum + value, 0) / values.length;
  }
}

/** The built rendering program, spoken to over HTTP as the editor does. */
export class RunningBackend {
  private constructor(
    readonly url: string,
    readonly folder: string,
    readonly child: ChildProcess,
  ) {}

  /** With 0 threads it takes as many as it would for a user. */
  static async start(threads: number, prepare?: (folder: string) => Promise<void>): Promise<RunningBackend> {
    const folder = await mkdtemp(path.join(tmpdir(), 'corvane-render-'));
    const program = path.join(folder, '.program/renderer.mjs');
    await buildRenderBackend(fileURLToPath(new URL('..', import.meta.url)), program);
    await prepare?.(folder);
    const port = await findFreePort();
    const child = spawn(process.execPath, [program, String(threads)], { env: rendererEnvironment(folder, port) });
    child.stderr.resume();
    await once(child.stdout, 'data');
    const backend = new RunningBackend(rendererUrl(port), folder, child);
    await backend.send('POST', '');
    return backend;
  }

  async stop(): Promise<void> {
    this.child.kill('SIGKILL');
    await rm(this.folder, { recursive: true, force: true });
  }

  /** Fails with the backend's own text. */
  async send(method: string, route: string, body?: string | Uint8Array, headers = {}): Promise<Response> {
    const answer = await fetch(`${this.url}/renderer${route}`, {
      method,
      body: body instanceof Uint8Array ? Uint8Array.from(body) : body,
      headers: { 'X-Renderer-Session-Id': 'test', ...headers },
    });
    if (!answer.ok) throw new Error(`${answer.status} ${await answer.text()}`);
    return answer;
  }

  /** Sends a mesh, and answers the lines of its object and material. */
  async place(name: string, geometry: BufferGeometry, material: Lines): Promise<string> {
    await this.send('PUT', `/file/${name}.ply`, writePly(geometry));
    const object = lines(`scene.objects.${name}`, { material: name, ply: `${name}.ply` });
    return lines(`scene.materials.${name}`, material) + object;
  }

  /** Sends a grey environment map, and answers the lines of its light. */
  async surround(width: number, lightAt: (column: number, row: number) => number, more: Lines = {}): Promise<string> {
    const rgb = Float32Array.from({ length: width * width * 1.5 }, (_, at) =>
      lightAt(Math.floor(at / 3) % width, Math.floor(at / 3 / width)),
    );
    await this.send('PUT', '/file/map.exr', await writeExr({ width, height: width / 2, rgb }));
    return lines('scene.lights.hdri', { type: 'infinite', file: 'map.exr', ...more });
  }

  /** Sends a square texture, and answers the lines that declare it. */
  async paint(name: string, side: number, colorAt: (column: number, row: number) => number[]): Promise<string> {
    const colors = Array.from({ length: side * side }, (_, at) => colorAt(at % side, Math.floor(at / side)));
    const png = encode({ width: side, height: side, channels: 3, data: Uint8Array.from(colors.flat()) });
    await this.send('PUT', `/file/${name}.png`, png);
    return lines(`scene.textures.${name}`, { type: 'imagemap', file: `${name}.png` });
  }

  create(scene: string, film: Lines): Promise<Response> {
    return this.send('POST', '/create', JSON.stringify({ scene, render: lines('film', film) }));
  }

  async fetchFilm(pipeline = 0, format = 'RGB'): Promise<Frame> {
    const headers = { 'X-Renderer-Image-Pipeline': String(pipeline), 'X-Renderer-Format': format };
    const answer = await this.send('GET', '/film', undefined, headers);
    const read = (name: string) => Number(answer.headers.get(`X-Renderer-${name}`));
    return new Frame(read('Width'), read('Convergence'), new Float32Array(await answer.arrayBuffer()), format.length);
  }

  async finish(pause = 10): Promise<Frame> {
    for (;;) {
      const frame = await this.fetchFilm();
      if (frame.convergence === 1) return frame;
      await wait(pause);
    }
  }
}
