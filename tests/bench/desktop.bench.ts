import { mkdir, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { beforeAll, describe } from 'vitest';
import { DesktopProgram, SHELL } from '../desktop/desktopProgram';
import { bench } from './figures';

const HAND_OVER = 'http://localhost:57901/open-with-corvane/bench';
/** Binary files of 10 thousand, 100 thousand and a million triangles. */
const SIZES = [500_084, 5_000_084, 50_000_084];
const UPLOAD = 100_000_000;
const REQUESTS = 1000;

const benchEnd = (program: DesktopProgram) =>
  bench('from the request to end until the program has ended', () => program.close(), { once: true });

describe('a start of the desktop program', async () => {
  const program = await DesktopProgram.create();
  beforeAll(async () => {
    // Without this mark the very first start is followed by a second one.
    const data = path.join(program.folder, 'data');
    await mkdir(data, { recursive: true });
    await writeFile(path.join(data, 'service_worker_cleared'), '');
  });

  const start = () => {
    program.start(SHELL);
    return program.page('Corvane Login');
  };
  bench('to the login window', start, { once: true });
  benchEnd(program);
});

describe('the running desktop program', async () => {
  const program = await DesktopProgram.create();
  let editor: Page;
  beforeAll(async () => {
    editor = await program.openEditor();
  });

  const reload = async () => {
    // Only the page itself may reload; from outside that counts as closing the window.
    await editor.evaluate(() => {
      Reflect.set(window, 'isLeft', true);
      setTimeout(() => location.reload());
    });
    await editor.waitForFunction(
      () => !Reflect.has(window, 'isLeft') && document.body?.classList.contains('app-loaded'),
    );
  };
  bench("from the editor's address to its first picture", reload, { aim: 3000 });

  const target = path.join(program.folder, 'part.stl');
  for (const size of SIZES) {
    const save = async () => {
      await editor.evaluate((length) => {
        void window.desktopBridge?.save(new Uint8Array(length).fill(7), 'part.stl');
      }, size);
      const dialog = await program.page('Export');
      await dialog.fill('#fileName', target);
      await dialog.click('#accept');
      while ((await stat(target).catch(() => undefined))?.size !== size) await new Promise(setImmediate);
    };
    bench(`save a file of ${size} bytes`, save, { prepare: () => rm(target, { force: true }) });
    bench(`hand over a file of ${size} bytes`, async () => {
      const headers = { 'Content-Type': 'application/octet-stream' };
      await fetch(`${HAND_OVER}?name=Part&filename=part.stl`, { method: 'POST', headers, body: Buffer.alloc(size) });
      await (await fetch(`${HAND_OVER}/buffer`)).arrayBuffer();
      await fetch(HAND_OVER, { method: 'DELETE' });
    });
  }

  /** Beside the page's own thread, which is busy drawing without a graphics card. */
  const runBeside = (work: string) =>
    editor.evaluate((work) => {
      const script = `(async () => { ${work} })().then(() => postMessage(0))`;
      const worker = new Worker(URL.createObjectURL(new Blob([script])));
      return new Promise<void>((resolve) => {
        worker.onmessage = () => {
          worker.terminate();
          resolve();
        };
      });
    }, work);
  const ask = () =>
    runBeside(`
      const address = 'http://localhost:57901/desktop-app-version';
      for (let sent = 0; sent < ${REQUESTS}; sent++) await (await fetch(address)).text();`);
  const upload = () =>
    runBeside(`
      const body = new Blob([new Uint8Array(${UPLOAD})], { type: 'application/octet-stream' });
      await fetch('${HAND_OVER}', { method: 'POST', body });`);

  bench('a small request with header rules', ask, { steps: REQUESTS });
  bench(`an upload of ${UPLOAD} bytes with header rules`, upload);
  describe('without header rules', () => {
    beforeAll(() => program.dropHeaderRules());
    bench('a small request', ask, { steps: REQUESTS });
    bench(`an upload of ${UPLOAD} bytes`, upload);
  });
  benchEnd(program);
});
