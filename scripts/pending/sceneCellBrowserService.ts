import type { SceneObject } from '../../kernel/geometry/contracts';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { extractFromVerticesAndFaces } from '../../kernel/mesh/renderBuffers';
import { Services } from '../core/services';
import { standIn } from './standIn';

interface PrimitiveCell {
  mesh(): Promise<SceneObject>;
  ifCreateTool: boolean;
}

/** The shapes that can be put into the scene. */
interface PendingCells {
  getPrimitives(): Record<string, PrimitiveCell>;
  /** The shape to drag: a catalogue's cell, or a copy of an object in the scene. */
  getFromDndObjects(kind: string, key: string): Promise<SceneObject | undefined>;
}

declare module '../core/services' {
  interface ServiceMap {
    sceneCellBrowserService: PendingCells;
  }
}

const HALF = 50;
/** Corners by their bits: 1 is x, 2 is y, 4 is z. */
const QUADS = [0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6];

async function makeCube(): Promise<SceneObject> {
  const geometry = new Geometry();
  const corners = Array.from({ length: 8 }, (_, corner) => [corner & 1, (corner >> 1) & 1, corner >> 2]);
  geometry.setVertices(Float64Array.from(corners.flat(), (bit) => (bit ? HALF : -HALF)));
  geometry.setFaces(Int32Array.from(QUADS));
  await extractFromVerticesAndFaces(geometry);
  const mesh = new Mesh(geometry, []);
  Services.materialService.populateMaterialsFromMaterialData(mesh);
  return mesh;
}

const primitives: Record<string, PrimitiveCell> = { cube: { mesh: makeCube, ifCreateTool: false } };

Services.addFactory('sceneCellBrowserService', () =>
  standIn<PendingCells>('sceneCellBrowserService', {
    getPrimitives: () => primitives,
    getFromDndObjects: async (kind, key) => (kind === 'primitives' ? primitives[key]?.mesh() : undefined),
  }),
);
