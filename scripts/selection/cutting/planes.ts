import { Matrix3, Vector3 } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { Services } from '../../core/services';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import { ToolBackup } from '../../tools/toolBackup';

/** What the cube selection asks of the services for solids and for sketches alike. */
export interface BoxSplitService {
  /** Shows a copy in the place of the first selected object. */
  populateStoredGeometry(): void;
  getGeometrySource(): SceneObject | undefined;
  setExactSelectionValue(on: boolean): void;
  setTransparencyValue(on: boolean): void;
  updateOpacity(transparent: boolean): void;
  /** Shows what lies inside the selection box; a newer call ends an older one. A failure is told to the user. */
  cutBasedOnOffsets(): Promise<void>;
  /** Cuts the object, if it is to be exact, and picks the inside. Its old geometry is neither changed nor released. */
  finalizeCubeSelection(): Promise<void>;
  rollbackGeometry(): void;
}

/** A copy of a plane of the scene in the frame of an object. */
export function planeInFrameOf(object: SceneObject, { _center, _normal }: IntersectionPlane): IntersectionPlane {
  object.updateMatrixWorld();
  const normal = _normal.clone().applyMatrix3(new Matrix3().setFromMatrix4(object.matrixWorld).transpose()).normalize();
  return new IntersectionPlane(false).setFromPointAndNormal(object.worldToLocal(_center.clone()), normal);
}

/** The sides of the selection box that were pushed in, looking inwards, in the frame of the object. */
export function listBoxPlanes(object: SceneObject): IntersectionPlane[] {
  const { min, max, offsets } = Services.mainService.getSurroundingBox();
  return offsets.flatMap((offset, side) => {
    if (offset === 0) return [];
    const [axis, isHigh] = [side >> 1, side % 2 === 1];
    const point = (isHigh ? max : min).clone();
    point.setComponent(axis, point.getComponent(axis) + offset);
    const normal = new Vector3().setComponent(axis, isHigh ? -1 : 1);
    return planeInFrameOf(object, new IntersectionPlane(false).setFromPointAndNormal(point, normal));
  });
}

/** What a cut has made, in the frame of the object that was cut. */
export interface Piece<Content> {
  name: string;
  content: Content;
}

/** Each plane also cuts what the planes before it have split off. The first piece is what stays in the object. */
export async function cutInTurn<Content>(
  object: SceneObject,
  whole: Content,
  planes: readonly IntersectionPlane[],
  cut: (content: Content, plane: IntersectionPlane) => Promise<[kept: Content, splitOff?: Content]>,
): Promise<Piece<Content>[]> {
  let pieces: Piece<Content>[] = [{ name: object.name, content: whole }];
  let count = 0;
  for (const plane of planes.map((each) => planeInFrameOf(object, each))) {
    const next: typeof pieces = [];
    for (const { name, content } of pieces) {
      const [kept, splitOff] = await cut(content, plane);
      next.push({ name, content: kept });
      if (splitOff) next.push({ name: `${name}_cut_${count++}`, content: splitOff });
    }
    pieces = next;
  }
  return pieces;
}

/** Adds the new objects and changes the old one, or after a failure leaves the scene as it was. */
export async function commitCut(
  object: SceneObject,
  added: readonly SceneObject[],
  undo: UndoRedoOperation | undefined,
  change?: () => unknown,
): Promise<void> {
  const { threejsService, regionSelectionService: regions, mainService } = Services;
  const backup = new ToolBackup([object]);
  try {
    if (change && regions.getSelectionContainer() === object) regions.deselectRegions();
    await change?.();
    for (const piece of added)
      await threejsService.addToScene(piece, { skipUndo: true, forceSceneUpdateNotification: true });
  } catch (error) {
    threejsService.deleteObjects(added.filter(({ parent }) => parent));
    backup.restore();
    throw error;
  }
  for (const piece of added) if (piece.parent) undo?.objectAdded(piece, false);
  backup.release();
  mainService.updateHolder();
}
