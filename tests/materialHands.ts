import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect } from 'vitest';
import { waitUntilFree } from './exchangeHands';
import { activeTool } from './modellingHands';
import { settle, showPoints, type WorldPoint } from './pickingHands';

export type Rgb = [red: number, green: number, blue: number];

export const materialRow = (page: Page, name: string) =>
  page.locator(`.material-panel [data-setting="${name}"]:visible`);

/** With the button of the right panel, on its first page. */
export async function openMaterialTool(page: Page): Promise<void> {
  await page.waitForFunction(() => !Corvane.Services.panelsManager.isToolSidebarClosing());
  await page.click('.selection-material');
  await choose(page, 'settings', 'Materials');
}

export async function endMaterialTool(page: Page, button: 'apply' | 'cancel'): Promise<void> {
  await page.click(`.material-panel button[name="${button}"]`);
  await expect.poll(() => activeTool(page)).toBeUndefined();
  await waitUntilFree(page);
  // The view widens when the panel has gone, which moves every point that a test reads.
  await page.waitForFunction(() => !Corvane.Services.panelsManager.isToolSidebarClosing());
}

/** In a drop-down of the panel. */
export async function choose(page: Page, row: string, option: string): Promise<void> {
  const toggle = materialRow(page, row).locator('.select-toggle');
  if ((await toggle.textContent())?.trim() === option) return;
  await toggle.dispatchEvent('click');
  await page.locator('.select-menu:visible').getByText(option, { exact: true }).dispatchEvent('click');
}

export const tile = (page: Page, id: string) =>
  page.locator(
    ['texture', 'bump', 'normal', 'roughness', 'matcap', 'env']
      .map((key) => `.material-tile[data-${key}="${id}"]`)
      .join(),
  );

export async function showMaps(page: Page, kind: string, category: string): Promise<void> {
  await choose(page, 'settings', kind === 'Texture' ? 'Textures' : 'Maps');
  if (kind !== 'Texture') await choose(page, 'mapSettings', kind);
  await choose(page, `${kind.toLowerCase()}Category`, category);
}

export async function applyMap(page: Page, kind: string, category: string, id: string): Promise<void> {
  await showMaps(page, kind, category);
  await tile(page, id).click();
}

export async function pickColor(page: Page, code: string, subject = 'material'): Promise<void> {
  await page.click(`#colorpicker${subject}color`);
  const box = page.locator('.color-picker:visible input').first();
  await box.fill(code);
  await page.locator('.color-picker:visible button', { hasText: 'Save' }).click();
}

/** One pixel a colour, row by row, enlarged without blending. */
export const paint = (...colors: Rgb[]): Promise<Buffer> => {
  const side = Math.sqrt(colors.length);
  return sharp(Buffer.from(colors.flat()), { raw: { width: side, height: side, channels: 3 } })
    .resize(64, 64, { kernel: 'nearest' })
    .png()
    .toBuffer();
};

export async function chooseFile(page: Page, button: string, name: string, buffer: Buffer): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await page.click(button);
  await (await chooser).setFiles({ name, mimeType: name.endsWith('.svg') ? 'image/svg+xml' : 'image/png', buffer });
}

export const offerPicture = (page: Page, name: string, buffer: Buffer) =>
  chooseFile(page, '[data-setting="addImage"] button', name, buffer);

export async function addPicture(page: Page, name: string, ...colors: Rgb[]): Promise<void> {
  await offerPicture(page, name, await paint(...colors));
  await tile(page, name).waitFor();
}

/** What the view draws at these points, without the tint of selected things. */
export async function readColors(page: Page, ...points: WorldPoint[]): Promise<Rgb[]> {
  await settle(page);
  return page.evaluate(
    async (places) => {
      const { viewportService, rendererService, threejsService } = Corvane.Services;
      const { canvas } = rendererService;
      const { left, top } = canvas.getBoundingClientRect();
      const pen = new OffscreenCanvas(canvas.width, canvas.height).getContext('2d');
      for (const object of threejsService.getAllRealObjects()) {
        if (object instanceof THREEkv.Mesh)
          for (const { uniforms } of object.material) uniforms.coloringState.value = 1;
      }
      viewportService.renderSingleScreen(undefined, () => pen?.drawImage(canvas, 0, 0));
      return places.map(([x, y]): Rgb => {
        const [red, green, blue] = pen?.getImageData(x - left, y - top, 1, 1).data ?? [];
        return [red, green, blue];
      });
    },
    await showPoints(page, points),
  );
}

/** Per object and slot: the type, the colour, the opacity and the ids of the maps that it has. */
export const readLooks = (page: Page): Promise<string[][]> =>
  page.evaluate(() => {
    const { textureData, bumpData, normalData, roughnessData, matcapData, environmentData } = THREEkv.ImageMaps;
    const catalogues = [textureData, bumpData, normalData, roughnessData, matcapData, environmentData];
    const meshes = Corvane.Services.threejsService.getAllRealObjects().filter((one) => one instanceof THREEkv.Mesh);
    return meshes.map((mesh) =>
      mesh.material.map(({ uniforms }, slot) => {
        const maps = catalogues.flatMap((entries, kind) => {
          const place = mesh.getMaterialMaps()[slot * 6 + kind];
          return place === 0 ? [] : `${kind}:${entries[place].id}`;
        });
        const type = ['phong', 'lambert', 'physical', 'toon', 'matcap'][mesh.getMaterialParameters()[slot * 20]];
        return [type, uniforms.diffuse.value.getHexString(), uniforms.opacity.value.toFixed(2), ...maps].join(' ');
      }),
    );
  });
