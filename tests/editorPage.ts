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

/** What stands in the scene: everything of an object that saving and opening must not change. */
export function describeObjects(page: Page): Promise<object[]> {
  return page.evaluate(() =>
    globalThis.Corvane.Services.threejsService.getAllRealObjects().map(({ uuid, name, matrix, geometry }) => ({
      uuid,
      name,
      matrix: [...matrix.elements],
      vertices: geometry.isMesh() ? [...geometry.getVertices()] : geometry.getVertexAmount(),
      colors: geometry.isMesh() ? [...(geometry.getVertexColors() ?? [])] : undefined,
    })),
  );
}
