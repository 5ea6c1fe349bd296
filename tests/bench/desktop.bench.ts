import { mkdir, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { bench, describe } from 'vitest';
import { DesktopProgram, SHELL } from '../desktop/desktopProgram';

const HAND_OVER = 'http://localhost:57901/open-with-corvane/bench';
/** Binary files of 10 thousand, 100 thousand and a million triangles. */
const SIZES = [500_084, 5_000_084, 50_000_084];
const UPLOAD = 100_000_000;

const ONCE = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 };

/** The last figure of each group, since no hook runs after measurements. */
function measureEnd(program: DesktopProgram): void {
  bench(
    'from the request to end until the program has ended',
    async () => {
      await program.close();
    },
    ONCE,
  );
}

describe('a start of the desktop program', async () => {
  const program = await DesktopProgram.create();
  // Without this mark the very first start is followed by a second one.
  const data = path.join(program.folder, 'data');
  await mkdir(data, { recursive: true });
  await writeFile(path.join(data, 'service_worker_cleared'), '');

  bench(
    'to the login window',
    async () => {
      program.start(SHELL);
      await program.page('Corvane Login');
    },
    ONCE,
  );
  measureEnd(program);
});

describe('the running desktop program', async () => {
  const program = await DesktopProgram.create();
  const editor = await program.openEditor();
  const isOpen = () => !Reflect.has(window, 'isLeft') && document.body?.classList.contains('app-loaded');

  bench(
    "from the editor's address to its first picture",
    async () => {
      // Only the page itself may reload; from outside that counts as closing the window.
      await editor.evaluate(() => {
        Reflect.set(window, 'isLeft', true);
        setTimeout(() => location.reload());
      });
      await editor.waitForFunction(isOpen);
    },
    ONCE,
  );

  const target = path.join(program.folder, 'part.stl');
  for (const size of SIZES) {
    bench(
      `save a file of ${size} bytes`,
      async () => {
        await rm(target, { force: true });
        await editor.evaluate((length) => {
          void Reflect.get(window, 'desktopBridge').save(new Uint8Array(length).fill(7), 'part.stl');
        }, size);
        const dialog = await program.page('Export');
        await dialog.fill('#fileName', target);
        await dialog.click('#accept');
        while ((await stat(target).catch(() => undefined))?.size !== size) await new Promise(setImmediate);
      },
      ONCE,
    );
    bench(
      `hand over a file of ${size} bytes`,
      async () => {
        const headers = { 'Content-Type': 'application/octet-stream' };
        await fetch(`${HAND_OVER}?name=Part&filename=part.stl`, { method: 'POST', headers, body: Buffer.alloc(size) });
        await (await fetch(`${HAND_OVER}/buffer`)).arrayBuffer();
        await fetch(HAND_OVER, { method: 'DELETE' });
      },
      ONCE,
    );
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

  for (const rules of ['with', 'without']) {
    bench(
      `1,000 small requests ${rules} header rules`,
      async () => {
        if (rules === 'without') await program.dropHeaderRules();
        const address = 'http://localhost:57901/desktop-app-version';
        await runBeside(`for (let sent = 0; sent < 1000; sent++) await (await fetch('${address}')).text();`);
      },
      ONCE,
    );
    bench(
      `an upload of ${UPLOAD} bytes ${rules} header rules`,
      async () => {
        await runBeside(`
          const body = new Blob([new Uint8Array(${UPLOAD})], { type: 'application/octet-stream' });
          await fetch('${HAND_OVER}', { method: 'POST', body });`);
      },
      ONCE,
    );
  }
  measureEnd(program);
});
