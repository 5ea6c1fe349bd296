import { MathUtils, Vector3 } from 'three';
import type { CatalogueEntry } from '../../../../kernel/materials/imageMaps';
import { ReferenceImage } from '../../../../kernel/scene/referenceImages';
import type { ViewCamera } from '../../../../kernel/scene/viewCamera';
import { LAYOUT_ROOM, LAYOUT_SIZE } from '../../../../kernel/uv/outlines';
import { Services } from '../../../core/services';

export interface PicturePlacement {
  x: number;
  y: number;
  z: number;
  /** The length of its sides. */
  scale: number;
}

/** The part of the ground that stands for the unit square of texture coordinates. */
export interface TextureRectangle {
  minX: number;
  maxZ: number;
  side: number;
}

const FIRST_PLACEMENT: Readonly<PicturePlacement> = { x: 0, y: 0, z: 0, scale: LAYOUT_SIZE };
const LEAST_SCALE = 1;
/** The shapes are ten units across. */
const HANDLE_SIZE = 4;
export const PICTURE_HANDLES = ['move', 'scale1', 'scale2', 'scale3', 'scale4'] as const;
export type PictureHandleName = (typeof PICTURE_HANDLES)[number];

const corner = new Vector3();

function addressOf({ map, url }: CatalogueEntry): string {
  const image: unknown = map?.image;
  if (image instanceof HTMLImageElement) return image.src;
  if (image instanceof HTMLCanvasElement) return image.toDataURL();
  return Services.siteLoader.resolveDeploymentUrl(url ?? '');
}

/** The texture under the islands. It lies square whatever its proportions are, since its coordinates do. */
export class TexturePicture {
  readonly placement: PicturePlacement = { ...FIRST_PLACEMENT };
  readonly image: ReferenceImage;

  private constructor(image: ReferenceImage) {
    this.image = image;
  }

  static async load(entry: CatalogueEntry): Promise<TexturePicture> {
    const image = await new Promise<ReferenceImage>((resolve, reject) => {
      const loading = new ReferenceImage(addressOf(entry), true, () => resolve(loading), reject);
    });
    const picture = new TexturePicture(image);
    picture.#layFlat(entry);
    picture.apply();
    return picture;
  }

  get handles() {
    return this.image.gizmos;
  }

  get rectangle(): TextureRectangle {
    const { x, z, scale } = this.placement;
    return { minX: x - scale / 2, maxZ: z + scale / 2, side: scale };
  }

  /** Within the workspace. */
  apply(): void {
    const half = Math.max(LAYOUT_ROOM, Services.mainService.getGridSize()) / 2;
    const { placement, image } = this;
    placement.x = MathUtils.clamp(placement.x, -half, half);
    placement.y = MathUtils.clamp(placement.y, 0, half * 2);
    placement.z = MathUtils.clamp(placement.z, -half, half);
    placement.scale = Math.max(LEAST_SCALE, placement.scale);
    image.position.copy(placement);
    image.scale.setScalar(placement.scale);
    image.updateMatrixWorld();
  }

  place(placement: Readonly<PicturePlacement> = FIRST_PLACEMENT): void {
    Object.assign(this.placement, placement);
    this.apply();
  }

  /** Where a corner handle lies on the ground. */
  cornerOf(name: PictureHandleName): Vector3 {
    return corner.copy(this.handles[name].position).applyMatrix4(this.image.matrixWorld).clone();
  }

  /** The corner that stays while another is dragged; none for the handle that moves the whole. */
  oppositeOf(name: PictureHandleName): Vector3 | undefined {
    return this.handles[name].opposite?.position.clone().applyMatrix4(this.image.matrixWorld);
  }

  /** Moves one corner to the pointer; centre and fixed corner are those of the drag's begin. It stays square. */
  dragCorner(to: Vector3, centre: Vector3, fixed: Vector3): void {
    const [sideX, sideZ] = [centre.x - fixed.x || 1, centre.z - fixed.z || 1];
    const share = Math.min((to.x - fixed.x) / sideX, (to.z - fixed.z) / sideZ);
    // A corner drawn past the opposite one would turn the picture over.
    const scale = Math.max(LEAST_SCALE, Math.abs(sideX) * Math.max(0, share));
    this.place({
      x: fixed.x + (Math.sign(sideX) * scale) / 2,
      y: centre.y,
      z: fixed.z + (Math.sign(sideZ) * scale) / 2,
      scale,
    });
  }

  scaleHandles(camera: ViewCamera, size: string): void {
    const sizeFactor = { small: 0.5, medium: 1 }[size] ?? 1.5;
    for (const name of PICTURE_HANDLES) {
      const handle = this.handles[name];
      const distance = camera.position.distanceTo(this.cornerOf(name));
      handle.scale.setScalar(
        (HANDLE_SIZE * handle._scaleFactor * distance * 0.5 * sizeFactor) / (camera.zoom * this.image.scale.x),
      );
      handle.updateMatrixWorld();
    }
  }

  showHandles(isShown: boolean): void {
    for (const name of PICTURE_HANDLES) this.handles[name].visible = isShown;
  }

  remove(): void {
    this.image.removeFromParent();
    this.image.dispose();
  }

  #layFlat({ map }: CatalogueEntry): void {
    const plane = this.image.image;
    if (!plane) return;
    const { map: shown } = plane.material;
    if (map && shown) {
      // Built-in pictures are drawn several times over a surface, and so they are here.
      Object.assign(shown, { wrapS: map.wrapS, wrapT: map.wrapT, needsUpdate: true });
      shown.repeat.copy(map.repeat);
    }
    const { width, height } = plane.geometry.parameters;
    plane.scale.set(1 / width, 1 / height, 1);
    plane.renderOrder = 0.4;
    this.handles.placeAtCorners(1, 1);
    this.image.rotation.set(-Math.PI / 2, 0, 0);
  }
}
