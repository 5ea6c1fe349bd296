import { PointTable } from '../../../../kernel/base/weld';
import type { ModelMesh } from '../model';

/** A list of distinct values, and per corner of every triangle its place in there. */
export interface SharedValues {
  values: Float64Array;
  ids: Uint32Array;
}

/** Positions, texture points, normals and colours each listed once, as most formats keep them. */
interface SharedCorners {
  points: SharedValues;
  uvs?: SharedValues;
  normals?: SharedValues;
  colors?: SharedValues;
}

const cornerCount = ({ positions, index }: ModelMesh) => {
  const count = index?.length ?? positions.length / 3;
  return count - (count % 3);
};

function share(mesh: ModelMesh, source: Float32Array, width: 2 | 3): SharedValues {
  const { index } = mesh;
  const ids = new Uint32Array(cornerCount(mesh));
  const table = new PointTable(source.length / width / 4);
  /** Vertices are shared between corners already: each is looked up once. */
  const known = index && new Int32Array(source.length / width);
  for (let corner = 0; corner < ids.length; corner++) {
    const vertex = index ? index[corner] : corner;
    const at = vertex * width;
    let id = known ? known[vertex] - 1 : -1;
    if (id < 0) {
      id = table.add(source[at], source[at + 1], width === 3 ? source[at + 2] : 0);
      if (known) known[vertex] = id + 1;
    }
    ids[corner] = id;
  }
  return { values: table.coordinates.slice(), ids };
}

function sharePoints(mesh: ModelMesh): SharedValues {
  return share(mesh, mesh.positions, 3);
}

export function shareCorners(mesh: ModelMesh): SharedCorners {
  return {
    points: sharePoints(mesh),
    uvs: mesh.uvs && share(mesh, mesh.uvs, 2),
    normals: mesh.normals && share(mesh, mesh.normals, 3),
    colors: mesh.colors && share(mesh, mesh.colors, 3),
  };
}
