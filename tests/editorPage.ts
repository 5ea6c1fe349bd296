import type { Page } from 'playwright-core';

/** Adds a cube of two colours to the scene, as one step that can be undone. */
export function addCube(page: Page, name: string, size = 100): Promise<string> {
  return page.evaluate(
    async ([name, size]) => {
      const { THREEkv, Corvane } = globalThis;
      const geometry = new THREEkv.Geometry();
      const corners = Array.from({ length: 8 }, (_, corner) => [corner & 1, (corner >> 1) & 1, corner >> 2]);
      geometry.setVertices(Float64Array.from(corners.flat(), (side) => (side - 0.5) * size));
      const faces = [0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6];
      geometry.setFaces(Int32Array.from(faces));
      geometry.setFacePolygonsAndGroups(Uint32Array.from({ length: 12 }, (_, at) => (at % 2 ? 0 : at >> 1)));
      geometry.setVertexColors(Float32Array.from({ length: 24 }, (_, at) => (at < 12 ? Number(at % 3 === 0) : 0.5)));
      geometry.setVertexColorsUsed(true);
      const mesh = new THREEkv.Mesh(geometry, new THREEkv.PhongMaterial());
      const record = { mesh, name, isVisible: true, isLocked: false, skipUndo: false };
      const added = await Corvane.Services.threejsService.addObjectToSceneByGeometryData(record);
      if (!added) throw new Error(`${name} was not added.`);
      return added.uuid;
    },
    [name, size] as const,
  );
}

/** Runs in the page: adds a red triangle on the floor, as one step that can be undone. */
export async function drawSketch(name = 'Sketch'): Promise<void> {
  const { threejsService, materialService } = Corvane.Services;
  const profile = new THREEkv.Profile(undefined, materialService.prepareShaderMaterialForProfile());
  const corners = [0, 40, 80].map((x) => ({ x, y: x % 80 }));
  const shape = { extractPoints: () => ({ shape: corners, holes: [] }) };
  profile.geometry.extractShapes([shape as never]);
  const red = profile.geometry.getColor().clone().set(0xff0000);
  profile.geometry.setColor(red);
  profile.geometry.drawGeometry();
  profile.geometry.computeVertexColors(red);
  profile.name = name;
  await threejsService.addProfileToScene(profile);
}

export const addSketch = (page: Page, name: string): Promise<void> => page.evaluate(drawSketch, name);

export interface DescribedObject {
  uuid: string;
  name: string;
  matrix: number[];
  vertices: number[];
  colors: unknown;
}

/** What stands in the scene: everything of an object that saving and opening must not change. */
export function describeObjects(page: Page): Promise<DescribedObject[]> {
  return page.evaluate(() =>
    globalThis.Corvane.Services.threejsService.getAllRealObjects().map(({ uuid, name, matrix, geometry }) => ({
      uuid,
      name,
      matrix: [...matrix.elements],
      vertices: geometry.isMesh()
        ? [...geometry.getVertices()]
        : geometry.getVertices().flatMap(({ x, y, z }) => [x, y, z]),
      colors: geometry.isMesh() ? [...(geometry.getVertexColors() ?? [])] : geometry.getColor().getHex(),
    })),
  );
}
