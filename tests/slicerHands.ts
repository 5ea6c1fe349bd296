/*
 * Makes model files and drives the slicer's page with them, from opening a file to reading the G
 * code. `SlicerHands` holds just the page; batches and settings live in the browser's own storage,
 * so `startAfresh` has to come first where a test needs an empty slicer. `open` puts files on the
 * plate, `select`, `move` and `setRow` change how they are printed, and `print` slices and
 * downloads. `toScreen` computes where a point of the plate is seen, which `select` clicks and
 * `countColors` uses to cut out its part of the preview.
 */
import { decode } from 'fast-png';
import { strToU8, zipSync } from 'fflate';
import type { Locator, Page } from 'playwright-core';
import { BufferAttribute, BufferGeometry, PerspectiveCamera, Vector3 } from 'three';
import { writeBinaryStl } from '../libs/assimp/core/writers/writeStl';
import type { BatchMetadata } from '../slicer/objects/objectsMetadata';
import { box, type Triangles } from '../tools/slicer/trialPrint';
import { toModelMesh } from './exchangeFiles';
import { readDownload } from './exchangeHands';
import { readGcodeFacts } from './gcodeFacts';
import { waitForPicture } from './openEditor';

export const PRINTER = 'prusa_i3_mk3';
const PRINTER_SIZE = new Vector3(250, 210, 210);

export interface ModelFile {
  name: string;
  content: Uint8Array | string;
}

/**
 * Three numbers make a corner and nine a triangle; no corner is shared at this stage.
 */
export const toMesh = (triangles: Triangles, name?: string) =>
  toModelMesh(new BufferGeometry().setAttribute('position', new BufferAttribute(triangles, 3)), name);

export const stlFile = (name: string, triangles: Triangles): ModelFile => ({
  name,
  content: writeBinaryStl({ meshes: [toMesh(triangles)] }),
});

export const cubeFile = (size = 20) => stlFile('cube.stl', box(size, size, size));

/** Its corners are shared, so that their normals are averaged over the edges. */
export function threeMfFile(name: string, triangles: Triangles): ModelFile {
  const corners = Array.from({ length: triangles.length / 3 }, (_, at) => {
    const [x, y, z] = triangles.subarray(at * 3);
    return `<vertex x="${x}" y="${y}" z="${z}"/>`;
  });
  // Corners are the same if their written text is the same. Two triangles with a common edge have
  // six corners but four vertices, and `ids` leads each corner to its vertex.
  const vertices = [...new Set(corners)];
  const ids = corners.map((corner) => vertices.indexOf(corner));
  // Only the first corner of each three writes a triangle; the other two give nothing.
  const faces = ids.flatMap((id, at) =>
    at % 3 ? [] : `<triangle v1="${id}" v2="${ids[at + 1]}" v3="${ids[at + 2]}"/>`,
  );
  const mesh = `<mesh><vertices>${vertices.join('')}</vertices><triangles>${faces.join('')}</triangles></mesh>`;
  const model = `<model unit="millimeter"><resources><object id="1">${mesh}</object></resources><build><item objectid="1"/></build></model>`;
  return { name, content: zipSync({ '3D/3dmodel.model': strToU8(model) }) };
}

/** Adds a block to the editor's scene, from one corner to the opposite one. */
export function addBlock(editor: Page, name: string, from: number[], to: number[]): Promise<void> {
  return editor.evaluate(
    async ([name, from, to]) => {
      const geometry = new THREEkv.Geometry();
      // The bits of a corner's number choose the side for x, y and z. Corner 5 is 101 in binary: x
      // from `to`, y from `from`, z from `to`. Between [0, 0, 0] and [10, 20, 30] that is (10, 0,
      // 30).
      const corners = Array.from({ length: 24 }, (_, at) => ((Math.floor(at / 3) >> (at % 3)) & 1 ? to : from)[at % 3]);
      geometry.setVertices(Float64Array.from(corners));
      // Six faces of four corners, turned outwards as long as `from` is the lower corner on all
      // three axes.
      geometry.setFaces(Int32Array.of(0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6));
      const mesh = new THREEkv.Mesh(geometry, new THREEkv.PhongMaterial());
      await Corvane.Services.threejsService.addObjectToSceneByGeometryData({
        mesh,
        name,
        isVisible: true,
        isLocked: false,
        skipUndo: false,
      });
    },
    [name, from, to] as const,
  );
}

/** One slicer window, used as a user would. */
export class SlicerHands {
  constructor(readonly page: Page) {}

  /** Begins with nothing stored. */
  async startAfresh(address: string, printer = PRINTER): Promise<void> {
    // Storage belongs to an address, so a page of the slicer must be open before it can be
    // cleared.
    await this.page.goto(`${address}slicer/fdm/printers.html`);
    await this.page.evaluate(async () => {
      localStorage.clear();
      await new Promise((resolve) => {
        // The deletion succeeds only after open connections to the database are closed.
        indexedDB.deleteDatabase('Slicer3').onsuccess = resolve;
      });
    });
    await this.openPrinter(address, printer);
  }

  async openPrinter(address: string, printer = PRINTER): Promise<void> {
    await this.page.goto(`${address}slicer/fdm/index.html#/printers/${printer}`);
    await this.button('Reset camera').waitFor();
  }

  async reload(): Promise<void> {
    await this.page.reload();
    await this.button('Slice').waitFor();
    // The Slice button may be there before the stored objects are, so their loading is waited for
    // as well.
    await this.page.getByText('Loading objects...').waitFor({ state: 'detached' });
  }

  button(name: string): Locator {
    // Without `exact`, 'Slice' would also find buttons that merely contain the word.
    return this.page.getByRole('button', { name, exact: true });
  }

  async chooseFiles(button: string, ...files: ModelFile[]): Promise<void> {
    // Listening starts before the click, or the chooser could open unnoticed.
    const [chooser] = await Promise.all([this.page.waitForEvent('filechooser'), this.button(button).click()]);
    await chooser.setFiles(files.map(({ name, content }) => ({ name, mimeType: '', buffer: Buffer.from(content) })));
  }

  /** Waits until the batch stands on the plate. */
  async open(...files: ModelFile[]): Promise<void> {
    // The files of one call are expected to make one batch, however many they are.
    const known = (await this.storedBatches()).length;
    await this.chooseFiles('Open', ...files);
    await this.waitForBatches(known + 1);
  }

  async waitForBatches(count: number): Promise<void> {
    await this.page.waitForFunction(
      (count) => Object.keys(JSON.parse(localStorage.getItem('Slicer3.Objects2') ?? '{}')).length === count,
      count,
    );
  }

  storedBatches(): Promise<BatchMetadata[]> {
    return this.page.evaluate(() =>
      Object.values<BatchMetadata>(JSON.parse(localStorage.getItem('Slicer3.Objects2') ?? '{}')),
    );
  }

  /**
   * Needs the store 'files' to exist. `close` lets the running count finish first, and without it
   * the connection would hold up a later deletion of the database.
   */
  countRecords(): Promise<number> {
    return this.page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const opening = indexedDB.open('Slicer3');
          opening.onsuccess = () => {
            const counting = opening.result.transaction('files').objectStore('files').count();
            counting.onsuccess = () => resolve(counting.result);
            opening.result.close();
          };
        }),
    );
  }

  /** From a list of the top bar. */
  async choose(list: 'Quality' | 'Infill' | 'Material', entry: string): Promise<void> {
    // Takes the pointer off a list it may still rest on, so that the hover enters the list anew.
    await this.page.mouse.move(0, 0);
    await this.page.getByRole('button', { name: `${list}: ` }).hover();
    await this.page.getByRole('menuitemradio', { name: entry, exact: true }).click();
  }

  async openSettings(...clicks: string[]): Promise<void> {
    await this.button('Settings').click();
    // The names are clicked in the order given, so one that appears only within another must come
    // after it. Part of a name is enough, and the first match counts.
    for (const name of clicks)
      await this.page.getByRole('complementary', { name: 'Settings' }).getByRole('button', { name }).first().click();
  }

  row(id: string): Locator {
    // A setting can be on the page more than once; the last one is used.
    return this.page.locator(`[data-setting="${id}"]`).last();
  }

  field(id: string): Locator {
    return this.row(id).getByRole('textbox').first();
  }

  async setRow(id: string, text: string): Promise<void> {
    // Three clicks select the old text, so that typing replaces it; leaving the field ends the
    // entry.
    await this.field(id).click({ clickCount: 3 });
    await this.page.keyboard.type(text);
    await this.field(id).blur();
  }

  /** A field of the placement panel, such as "Size X". */
  placement(name: string): Locator {
    return this.page.getByRole('textbox', { name, exact: true });
  }

  sizes(): Promise<number[]> {
    return Promise.all([...'XYZ'].map(async (axis) => Number(await this.placement(`Size ${axis}`).inputValue())));
  }

  /** Where a point of the usual printer is seen while the camera is at home. */
  async toScreen(x: number, y: number, z: number): Promise<[number, number]> {
    const area = await this.page.locator('canvas').boundingBox();
    if (!area) throw new Error('The preview is not shown.');
    const camera = new PerspectiveCamera(60, area.width / area.height);
    // Has to agree with the slicer's own home view: for this printer 157.5 high and 375 away,
    // looking at the height of 105.
    camera.position.set(0, 0.75 * PRINTER_SIZE.z, 1.5 * PRINTER_SIZE.x);
    camera.lookAt(0, PRINTER_SIZE.z / 2, 0);
    camera.updateMatrixWorld();
    // The plate has z upwards and three.js has y, so (x, y, z) becomes (x, z, -y). Projected
    // values run from -1 to 1: in an area 800 wide, 0.5 lies 600 from its left edge.
    const seen = new Vector3(x, z, -y).project(camera);
    return [area.x + ((1 + seen.x) / 2) * area.width, area.y + ((1 - seen.y) / 2) * area.height];
  }

  /**
   * By default the middle of the plate, slightly above it, where a centred model is hit.
   */
  async select(x = 0, y = 0, z = 2): Promise<void> {
    await this.page.mouse.click(...(await this.toScreen(x, y, z)));
    await this.button('Restore defaults').waitFor();
  }

  async move(x: number): Promise<void> {
    await this.page.getByLabel('Center object').uncheck();
    await this.placement('Position X').fill(String(x));
  }

  async slice(): Promise<void> {
    await this.button('Slice').click();
    // Ends with either a result or a message. The message becomes the error, and reading it also
    // closes its box.
    await this.page.getByText('Filament used').or(this.page.getByRole('alertdialog')).waitFor();
    if (await this.page.getByRole('alertdialog').isVisible()) throw new Error(await this.readMessage());
  }

  async save(button = 'Save G Code') {
    const [download] = await Promise.all([this.page.waitForEvent('download'), this.button(button).click()]);
    const { name, content } = await readDownload(download);
    const text = new TextDecoder().decode(content);
    return { name, text, ...readGcodeFacts(text) };
  }

  async print() {
    await this.slice();
    return this.save();
  }

  /** How many pixels of the preview have the colour of an outer wall, of infill, of support and of the solid view. */
  async countColors(): Promise<Record<'wall' | 'infill' | 'support' | 'solid', { count: number; x: number }>> {
    await waitForPicture(this.page);
    // Two opposite corners of a region above and before the middle of the plate; they must come
    // out as left top and right bottom.
    const [[left, top], [right, bottom]] = [await this.toScreen(-60, 0, 60), await this.toScreen(60, -40, 0)];
    const clip = { x: left, y: top, width: right - left, height: bottom - top };
    const { data, width, channels } = decode(await this.page.screenshot({ clip }));
    const find = (isColor: (red: number, green: number, blue: number) => boolean) => {
      const columns: number[] = [];
      for (let at = 0; at < data.length; at += channels) {
        // With 3 channels and a width of 100, position 750 is pixel 250, in column 50. `x` is the
        // mean column, counted from the left of the cut, and NaN if no pixel matches.
        if (isColor(data[at], data[at + 1], data[at + 2])) columns.push((at / channels) % width);
      }
      return { count: columns.length, x: columns.reduce((sum, column) => sum + column, 0) / columns.length };
    };
    // Colours are told by the ratio of their channels, since shading changes their brightness.
    // (200, 80, 40) is a wall: 200 is above 144, and 80 is above 40.
    return {
      wall: find((red, green, blue) => red > green * 1.8 && green > blue),
      infill: find((red, green, blue) => blue > red && red > green * 1.3),
      support: find((red, green, blue) => green > red * 1.9 && blue < green * 1.25),
      solid: find((red, green, blue) => green > red * 1.35 && green < red * 1.6 && blue > green),
    };
  }

  /** Reads the message box and closes it. */
  async readMessage(): Promise<string> {
    // Read before the click, which takes the box away.
    const text = await this.page.getByRole('alertdialog').locator('p').innerText();
    await this.button('OK').click();
    return text;
  }
}
