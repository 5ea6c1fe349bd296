import { readdir, readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { waitForToolbar } from './modellingHands';
import { isViewLaidOut } from './pickingHands';

/** Another program on this machine may have a renderer too; one in a container even on the same port. */
async function isOurChild(id: number): Promise<boolean> {
  for (let at = id; at > 1; ) {
    if (at === process.pid) return true;
    const facts = await readFile(`/proc/${at}/stat`, 'utf8').catch(() => '');
    const [, parent] = facts.slice(facts.lastIndexOf(')') + 2).split(' ');
    at = Number(parent);
  }
  return false;
}

/** Works the render and baking panel as a user does. */
export class RenderHands {
  constructor(readonly page: Page) {}

  get panel() {
    return this.page.locator('.render-panel');
  }

  async dropShape(shape: string, x: number, y: number): Promise<void> {
    const { page } = this;
    const count = await page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects().length);
    await page.hover('[data-group-id="3D Shapes"]');
    await page.hover(`[data-submenu-fullid$="/${shape}"]`);
    await page.mouse.down();
    await page.mouse.move(x, y, { steps: 4 });
    await page.mouse.up();
    await page.waitForFunction((before) => Corvane.Services.threejsService.getAllRealObjects().length > before, count);
  }

  async open(tool = 'backendRenderer'): Promise<void> {
    await waitForToolbar(this.page);
    await this.page.hover('[data-group-id="render"]');
    await this.page.click(`[data-submenu-fullid$="${tool}"]`);
    await this.panel.hover({ position: { x: 2, y: 2 } });
  }

  /** `link` is "close" or "finalize". */
  async end(link = 'close'): Promise<void> {
    await this.page.click(`.accordion-row:has(.render-root) .${link}-link`);
  }

  async closed(): Promise<void> {
    await this.panel.waitFor({ state: 'detached' });
    await this.page.waitForFunction(() => !Corvane.Services.toolsAPI.complexTransform.chosen());
  }

  /** The progress of the render, or why there is none: "done", "denoised", "waiting", "error". */
  async reaches(state: string): Promise<void> {
    await this.page.waitForSelector(`.render-panel[data-state="${state}"]`);
  }

  /** Makes a change, and waits for the picture that follows from it. */
  async settle(change: () => Promise<unknown>, route = /\/renderer\/(update|create)/): Promise<void> {
    await Promise.all([this.page.waitForRequest(route), change()]);
    await this.reaches('done');
  }

  async press(...names: string[]): Promise<void> {
    for (const name of names)
      await this.page.locator('.render-panel, .render-final').getByRole('button', { name, exact: true }).click();
  }

  async choose(list: string, option: string): Promise<void> {
    await this.panel.locator(`.select-toggle[aria-label="${list}"]`).click();
    await this.page.getByRole('option', { name: option, exact: true }).click();
  }

  field(name: string) {
    return this.panel.getByRole('textbox', { name, exact: true });
  }

  async select(index: number): Promise<void> {
    await this.page.evaluate((index) => {
      const { threejsService, eventManagerService } = Corvane.Services;
      threejsService.deselectAllObjects();
      threejsService.selectObject(threejsService.getAllRealObjects()[index]);
      return new Promise<void>((resolve) => eventManagerService.runInFrontendPipeline(resolve));
    }, index);
  }

  /** Where a point of the scene shows: on the page, and in shares of the view from its top left corner. */
  async findOnScreen(point: readonly number[]) {
    await this.page.waitForFunction(isViewLaidOut);
    return this.page.evaluate((point) => {
      const { cameraService, rendererService } = Corvane.Services;
      const camera = cameraService.getCamera();
      camera.updateMatrixWorld();
      const seen = camera.position.clone().fromArray(point).project(camera);
      const { left, top, width, height } = rendererService.canvas.getBoundingClientRect();
      const [across, down] = [(seen.x + 1) / 2, (1 - seen.y) / 2];
      return { x: left + across * width, y: top + down * height, across, down };
    }, point);
  }

  /** Red, green, blue and alpha of the preview where the view shows that point. */
  async readPreview(point: readonly number[]): Promise<number[]> {
    return this.panel
      .locator('canvas')
      .evaluate(
        (canvas: HTMLCanvasElement, { across, down }) => [
          ...(canvas.getContext('2d')?.getImageData(across * canvas.width, down * canvas.height, 1, 1).data ?? []),
        ],
        await this.findOnScreen(point),
      );
  }

  /** The id of the process that renders for this page, while there is one. */
  async findBackend(): Promise<number | undefined> {
    const address = await this.page.evaluate(() => Corvane.Services.referencesManager.getReferences().rendererUrl);
    const sentOn = await fetch(`${address}/renderer`, { method: 'POST', redirect: 'manual' }).catch(() => undefined);
    const location = sentOn?.headers.get('location');
    if (!location) return undefined;
    const { port } = new URL(location);
    for (const id of (await readdir('/proc')).filter(Number)) {
      const command = await readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '');
      if (!command.includes('renderer.mjs')) continue;
      const environment = await readFile(`/proc/${id}/environ`, 'utf8').catch(() => '');
      if (environment.split('\0').includes(`PORT=${port}`) && (await isOurChild(Number(id)))) return Number(id);
    }
    return undefined;
  }
}
