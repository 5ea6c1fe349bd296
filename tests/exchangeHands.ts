import { readFile } from 'node:fs/promises';
import type { Download, Page } from 'playwright-core';
import { waitForScene } from './pickingHands';

export interface TestFile {
  name: string;
  content: string | Uint8Array;
}

/** What a test wants to know of an object in the scene. */
export interface SceneEntry {
  name: string;
  isMesh: boolean;
  vertices: number;
  faces: number;
  /** Corner to corner, along x, y and z of the scene. */
  size: number[];
  min: number[];
  /** Red, green and blue of the first material. */
  color: number[];
  /** Of the first material; 0 without. */
  picture: number;
  volume: number;
  /** Every edge has two faces that run along it in opposite directions. */
  isClosed: boolean;
  selected: boolean;
}

const encode = ({ name, content }: TestFile) => ({ name, data: Buffer.from(content).toString('base64') });

/** Drops the files on the 3D view, as a user drags them from a folder. */
export async function dropFiles(page: Page, ...files: TestFile[]): Promise<void> {
  await page.evaluate(async (entries) => {
    const transfer = new DataTransfer();
    for (const { name, data } of entries) {
      const bytes = await (await fetch(`data:application/octet-stream;base64,${data}`)).arrayBuffer();
      transfer.items.add(new File([bytes], name));
    }
    const canvas = document.getElementById('corvane-canvas');
    canvas?.dispatchEvent(new DragEvent('drop', { dataTransfer: transfer, bubbles: true, cancelable: true }));
  }, files.map(encode));
}

/** Makes the next call of a service's function wait until `goOn`, as slow work does. */
export const holdCall = (page: Page, service: 'threejsService' | 'toolsAPI', name: string) =>
  page.evaluateHandle(
    ([service, name]) => {
      const owner: object = Corvane.Services[service];
      const call = Reflect.get(owner, name);
      const held: { goOn?: () => void } = {};
      const wait = (...all: unknown[]) =>
        new Promise((resolve) => {
          held.goOn = () => {
            Object.assign(owner, { [name]: call });
            resolve(Reflect.apply(call, owner, all));
          };
        });
      Object.assign(owner, { [name]: wait });
      return held;
    },
    [service, name] as const,
  );

/** Until all that was asked for has been done; exports change nothing, but block the editor. */
export async function waitUntilFree(page: Page): Promise<void> {
  await waitForScene(page);
  await page.waitForFunction(() => !Corvane.Services.blockingService.isLongOperationInProgress());
}

export async function waitForNotice(page: Page, text: string | RegExp): Promise<void> {
  await page.locator('#toast-container').getByText(text).last().waitFor();
}

export function listScene(page: Page): Promise<SceneEntry[]> {
  return page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    const read = (object: ReturnType<typeof threejsService.getAllRealObjects>[number]) => {
      const { geometry } = object;
      const place = object.matrixWorld.elements;
      const corners = geometry.isMesh()
        ? Array.from(geometry.getVertices())
        : geometry.getVertices().flatMap((v) => [v.x, v.y, v.z]);
      const points = corners.map((_, at) => {
        const from = at - (at % 3);
        const axis = at % 3;
        return (
          place[axis] * corners[from] +
          place[axis + 4] * corners[from + 1] +
          place[axis + 8] * corners[from + 2] +
          place[axis + 12]
        );
      });
      const min = [0, 1, 2].map((axis) =>
        points.reduce(
          (least, value, at) => (at % 3 === axis ? Math.min(least, value) : least),
          Number.POSITIVE_INFINITY,
        ),
      );
      const max = [0, 1, 2].map((axis) =>
        points.reduce((most, value, at) => (at % 3 === axis ? Math.max(most, value) : most), Number.NEGATIVE_INFINITY),
      );
      const base = {
        name: object.name,
        vertices: corners.length / 3,
        size: max.map((value, axis) => value - min[axis]),
        min,
        selected: threejsService.getSelectedObjectUUIDs().includes(object.uuid),
      };
      if (!geometry.isMesh() || !('getMaterialColors' in object)) {
        return { ...base, isMesh: false, faces: 0, color: [], picture: 0, volume: 0, isClosed: false };
      }
      const faces = geometry.getFaces();
      const sides = new Map<string, number>();
      let volume = 0;
      for (let at = 0; at < faces.length; at += 4) {
        const ids = [...faces.subarray(at, at + (faces[at + 3] < 0 ? 3 : 4))];
        for (const [place, id] of ids.entries()) {
          const next = ids[(place + 1) % ids.length];
          const key = id < next ? `${id} ${next}` : `${next} ${id}`;
          sides.set(key, (sides.get(key) ?? 0) + (id < next ? 1 : 1000));
        }
        for (let corner = 2; corner < ids.length; corner++) {
          const [a, b, c] = [ids[0] * 3, ids[corner - 1] * 3, ids[corner] * 3];
          volume +=
            (points[a] * (points[b + 1] * points[c + 2] - points[b + 2] * points[c + 1]) -
              points[a + 1] * (points[b] * points[c + 2] - points[b + 2] * points[c]) +
              points[a + 2] * (points[b] * points[c + 1] - points[b + 1] * points[c])) /
            6;
        }
      }
      return {
        ...base,
        isMesh: true,
        faces: faces.length / 4,
        color: [...object.getMaterialColors().slice(0, 3)],
        picture: object.getMaterialMaps()[0],
        volume,
        isClosed: [...sides.values()].every((count) => count === 1001),
      };
    };
    return threejsService.getAllRealObjects().map(read);
  });
}

export function clearScene(page: Page): Promise<void> {
  return page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    threejsService.deleteObjects(threejsService.getAllRealObjectUUIDs(), true);
  });
}

/** Exports the selected objects; answers the files that the browser downloads. */
export async function exportAs(page: Page, format: string): Promise<{ name: string; content: Uint8Array }[]> {
  // The browser drops the eleventh download within a second.
  await page.waitForTimeout(110);
  const download = page.waitForEvent('download');
  await page.evaluate((id) => Corvane.Services.importExportService.export(undefined, id), format);
  const file = await readDownload(await download);
  await waitUntilFree(page);
  return [file];
}

export async function readDownload(download: Download): Promise<{ name: string; content: Uint8Array }> {
  return { name: download.suggestedFilename(), content: new Uint8Array(await readFile(await download.path())) };
}

/** Goes one step back and waits for it. */
export async function undo(page: Page): Promise<void> {
  await waitForScene(page);
  const steps = await countUndoSteps(page);
  await page.keyboard.press('Control+z');
  await page.waitForFunction((count) => Corvane.Services.undoRedoLogService.getUndoCounter() < count, steps);
  await waitForScene(page);
}

export const countUndoSteps = (page: Page): Promise<number> =>
  page.evaluate(() => Corvane.Services.undoRedoLogService.getUndoCounter());
