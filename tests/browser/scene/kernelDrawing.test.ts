import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { Browser, Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launchBrowser } from '../../openEditor';

const here = (file: string) => fileURLToPath(new URL(`../../kernel/${file}`, import.meta.url));

let browser: Browser;
let page: Page;
const consoleErrors: string[] = [];

async function bundleKernel(): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: { write: false, minify: false, rolldownOptions: { input: here('draw.ts'), output: { format: 'iife' } } },
  });
  return (result as Rolldown.RolldownOutput).output[0].code;
}

beforeAll(async () => {
  const [script, html] = await Promise.all([bundleKernel(), readFile(here('draw.html'), 'utf8')]);
  browser = await launchBrowser();
  page = await browser.newPage();
  page.on('console', (message) => message.type() === 'error' && consoleErrors.push(message.text()));
  await page.setContent(html);
  await page.addScriptTag({ content: script });
});

afterAll(() => browser?.close());

const hueOf = (color: string) => {
  const [r, g, b] = [0, 2, 4].map((at) => Number.parseInt(color.slice(at, at + 2), 16));
  const range = Math.max(r, g, b) - Math.min(r, g, b);
  if (Math.max(r, g, b) === r) return (60 * (g - b)) / range;
  return Math.max(r, g, b) === g ? 120 + (60 * (b - r)) / range : 240 + (60 * (r - g)) / range;
};

test('a cube shows its edges in their own colour, selected faces, and neither in plain surfaces', async () => {
  const seen = await page.evaluate(async () => {
    const { draw, makeCubeObject, THREEkv } = globalThis.kernelDrawing;
    const cube = await makeCubeObject(new THREEkv.PhongMaterial());
    const middleOfTop: [number, number][] = [[200, 130]];
    cube.setRenderingMode('combined');
    const combined = draw(cube, undefined, middleOfTop);
    for (const triangle of cube.geometry.getFaceTriangles().subarray(6, 8)) {
      cube.geometry.getSelectionStates().fill(1, triangle * 3, triangle * 3 + 3);
    }
    cube.geometry.getAttribute('selection').needsUpdate = true;
    const selected = draw(cube, undefined, middleOfTop);
    cube.setRenderingMode('mesh');
    const surfaces = draw(cube);
    cube.setRenderingMode('wireframe');
    return { combined, selected, surfaces, lines: draw(cube) };
  });
  const edgeColor = '3790a4';
  expect(seen.combined.colors[edgeColor]).toBeGreaterThan(300);
  expect(seen.combined.at['200,130']).not.toBe(edgeColor);
  expect(Math.abs(hueOf(seen.selected.at['200,130']) - 52)).toBeLessThan(10);
  expect(seen.surfaces.colors[edgeColor]).toBeUndefined();
  expect(seen.lines.colors[edgeColor]).toBeGreaterThan(300);
});

test('the five kinds of material give five pictures', async () => {
  const pictures = await page.evaluate(async () => {
    const { draw, makeBallObject, populateMaterials, THREEkv } = globalThis.kernelDrawing;
    const ball = await makeBallObject(new THREEkv.PhongMaterial());
    return [0, 1, 2, 3, 4].map((type) => {
      ball.getMaterialParameters()[0] = type;
      ball.getMaterialColors().set([0.2, 0.6, 1, 0, 0, 0, 1, 1, 1]);
      return JSON.stringify(draw(populateMaterials(ball)).colors);
    });
  });
  expect(new Set(pictures).size).toBe(5);
});

test('a selected line of a sketch differs from the others', async () => {
  const seen = await page.evaluate(() => {
    const { draw, THREEkv } = globalThis.kernelDrawing;
    const geometry = new THREEkv.ProfileGeometry();
    geometry.setVertices([new THREEkv.ProfileVertex(-5, 2, 0), new THREEkv.ProfileVertex(5, 2, 0)]);
    geometry.getVertices().push(new THREEkv.ProfileVertex(-5, -2, 0), new THREEkv.ProfileVertex(5, -2, 0));
    geometry.setEdges([new THREEkv.ProfileEdge(0, 1), new THREEkv.ProfileEdge(2, 3)]);
    geometry.drawGeometry();
    const profile = new THREEkv.Profile(geometry, THREEkv.MaterialUtils.profileMaterial(400, 400));
    const plain = draw(profile, [0, 0, 20]);
    geometry.setSelection(new Uint8Array([1, 1, 0, 0]));
    return { plain: plain.colors, selected: draw(profile, [0, 0, 20]).colors };
  });
  expect(Object.keys(seen.plain).sort()).toEqual(['000000', '3f7fbf']);
  expect(seen.selected.ebd32e).toBeCloseTo(seen.selected['3f7fbf'], -2);
});

test('every program runs, with all its pictures and colours', async () => {
  await page.evaluate(async () => {
    const { draw, makeBallObject, populateMaterials, three, THREEkv } = globalThis.kernelDrawing;
    const picture = () => {
      const texture = new three.DataTexture(new Uint8Array([200, 100, 50, 255]), 1, 1);
      texture.needsUpdate = true;
      return texture;
    };
    const { ImageMaps, MaterialUtils } = THREEkv;
    const cube = new three.CubeTexture(Array.from({ length: 6 }, () => document.createElement('canvas')));
    cube.needsUpdate = true;
    const catalogues = [ImageMaps.textureData, ImageMaps.bumpData, ImageMaps.normalData, ImageMaps.roughnessData];
    for (const entries of [...catalogues, ImageMaps.matcapData]) entries[1].map = picture();
    ImageMaps.environmentData[1].map = cube;

    const ball = await makeBallObject(new THREEkv.PhongMaterial());
    ball.getMaterialMaps().fill(1);
    for (const type of [0, 1, 2, 3, 4]) {
      ball.getMaterialParameters()[0] = type;
      draw(populateMaterials(ball));
      ball.enableGroupColorRendering();
      for (const material of ball.material) material.toggleColoringMode(true);
      draw(ball);
      ball.disableGroupColorRendering();
    }
    const shaders = [THREEkv.BasicShader, THREEkv.TextureShader, THREEkv.LineShader];
    const helpers = shaders.map((shader) => new three.ShaderMaterial({ ...shader, vertexColors: true }));
    for (const material of [...helpers, MaterialUtils.shaderBasicMaterial()]) {
      draw(new three.Mesh(ball.geometry, material));
    }
    draw(new three.Points(ball.geometry, MaterialUtils.pointsMaterial()));
  });
  expect(consoleErrors).toEqual([]);
});
