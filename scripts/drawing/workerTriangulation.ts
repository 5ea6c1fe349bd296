/*
 * Turns polygons into triangle indices through a Triangulator2D client made for each call, and
 * publishes that function on THREEkv.SvgUtils.
 */
import { THREEkv } from '../../kernel/base/namespace';
import { publish } from '../../kernel/base/utilities';
import '../../kernel/profile/utilities';
import { Triangulator2D } from '../../libs/triangulator_2d/client';
import { Services } from '../core/services';

/** Three point numbers for each triangle of the polygons, which list x and y of each point. */
export async function cgal2dTriangulation(polygons: readonly ArrayLike<number>[]): Promise<Uint32Array> {
  Triangulator2D.WORKER_PATH = Services.siteLoader.resolveDeploymentUrl('~currentDeployment/libs/triangulator_2d');
  const client = new Triangulator2D();
  try {
    for (const polygon of polygons) client.add_polygon(Float32Array.from(polygon));
    // The await matters: with a bare return of the promise, the finally block would destroy the
    // client before the triangles arrive.
    return (await client.triangulate()).indices;
  } finally {
    client.destructor();
  }
}

const functions = { cgal2dTriangulation };

declare module '../../kernel/profile/utilities' {
  interface SvgUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.SvgUtils, functions);
