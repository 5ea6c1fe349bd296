import {
  BackSide,
  type BufferGeometry,
  Color,
  DoubleSide,
  ExtrudeGeometry,
  FrontSide,
  Mesh,
  MeshBasicMaterial,
  Object3D,
  PlaneGeometry,
  type ShaderMaterial,
  Shape,
  TextureLoader,
} from 'three';
import { THREEkv } from '../base/namespace';
import '../materials/helperMaterials';
import { MaterialUtils } from '../materials/materialUtils';

declare module '../base/namespace' {
  interface KernelMembers {
    ReferenceImages: typeof ReferenceImages;
    ReferenceImage: typeof ReferenceImage;
  }
}

export type ReferencePlaneName = 'front' | 'back' | 'left' | 'right' | 'top' | 'bottom';
type Axis = 'x' | 'y' | 'z';

/** One of the six hidden surfaces around the workspace on which pictures lie and are dragged. */
export type ReferencePlane = Mesh<PlaneGeometry, MeshBasicMaterial> & {
  _data: { name: ReferencePlaneName; xy: readonly [Axis, Axis] };
};

/** The record that the owner attaches to its picture. */
export interface ReferenceImageData {
  id: string;
  index: number;
  name: string;
  src: string;
  plane: ReferencePlaneName;
  x: number;
  y: number;
  z: number;
  /** Quarter turns about the plane's normal. */
  rotation: number;
  /** The picture's larger side in millimetres. */
  scale: number;
  isVisible: boolean;
  isLocked: boolean;
  /** Percent. */
  opacity: { min: number; max: number; value: number };
  undoRedoData?: { opacity: number; scale: number; x: number; y: number; z: number };
}

const PLANE_AXES: Readonly<Record<ReferencePlaneName, readonly [Axis, Axis]>> = {
  front: ['x', 'y'],
  back: ['x', 'y'],
  left: ['y', 'z'],
  right: ['y', 'z'],
  top: ['x', 'z'],
  bottom: ['x', 'z'],
};

const UNSELECTED = 0xa7a7a7;
const OUTLINE_SCALE = 1.14;

/** Arrow heads and shafts are drawn as one outline, about ten units across, and given a little thickness. */
function extrude(points: readonly (readonly [number, number])[]): ExtrudeGeometry {
  const shape = new Shape();
  for (const [index, [x, y]] of points.entries()) {
    if (index === 0) shape.moveTo(x, y);
    else shape.lineTo(x, y);
  }
  return new ExtrudeGeometry(shape, { depth: 0.6, bevelEnabled: false }).translate(0, 0, -0.3);
}

/** One arm of the move handle; turned by quarters, the four make a cross of arrows. */
const ARM = [
  [0.6, 0.6],
  [3.4, 0.6],
  [3.4, 1.8],
  [5.6, 0],
  [3.4, -1.8],
  [3.4, -0.6],
] as const;

function createMoveGeometry(): BufferGeometry {
  const turn = ([x, y]: readonly [number, number], quarters: number): [number, number] =>
    quarters === 0 ? [x, y] : turn([y, -x], quarters - 1);
  return extrude([0, 1, 2, 3].flatMap((quarters) => ARM.map((point) => turn(point, quarters)))).rotateX(-Math.PI / 2);
}

/** An arrow along +x; each corner of the picture turns it outwards. */
const createScaleGeometry = (): BufferGeometry =>
  extrude([
    [-4, 1],
    [0.5, 1],
    [0.5, 3.2],
    [5, 0],
    [0.5, -3.2],
    [0.5, -1],
    [-4, -1],
  ]);

/** A handle of a picture; its size on the screen is its owner's matter, by `_scaleFactor`. */
export class ReferenceHandle extends Mesh<BufferGeometry, ShaderMaterial> {
  readonly _scaleFactor: number;
  opposite: ReferenceHandle | undefined;
  selectedColor = new Color(0xffff00);
  unselectedColor = new Color(UNSELECTED);
  tutorialHighlightColor = new Color(0x00b300);
  isHighlightedByTutorial = false;

  constructor(name: 'move' | 'scale', geometry: BufferGeometry, scaleFactor: number) {
    super(geometry, MaterialUtils.shaderBasicMaterial());
    this.name = name;
    this._scaleFactor = scaleFactor;
    this.renderOrder = 1;
    Object.assign(this.material, { transparent: true, depthTest: false });
    this.material.uniforms.diffuse.value = this.unselectedColor.clone();
    this.material.uniforms.opacity.value = 0.6;
    const outline = new Mesh(geometry, MaterialUtils.shaderBasicMaterial());
    Object.assign(outline.material, { transparent: true, depthTest: false, side: BackSide });
    outline.material.uniforms.diffuse.value = new Color(0x000000);
    outline.material.uniforms.opacity.value = 0.4;
    outline.renderOrder = 0.9;
    outline.scale.setScalar(OUTLINE_SCALE);
    this.add(outline);
  }
}

class ReferenceHandles extends Object3D {
  readonly move = new ReferenceHandle('move', createMoveGeometry(), 0.0018);
  readonly scale1: ReferenceHandle;
  readonly scale2: ReferenceHandle;
  readonly scale3: ReferenceHandle;
  readonly scale4: ReferenceHandle;

  constructor() {
    super();
    const geometry = createScaleGeometry();
    const make = (turn: number) => {
      const handle = new ReferenceHandle('scale', geometry, 0.0014);
      handle.rotation.z = turn;
      return handle;
    };
    this.move.rotation.x = Math.PI / 2;
    this.scale1 = make(Math.PI / 4);
    this.scale2 = make((3 * Math.PI) / 4);
    this.scale3 = make((7 * Math.PI) / 4);
    this.scale4 = make((5 * Math.PI) / 4);
    this.scale1.opposite = this.scale4;
    this.scale2.opposite = this.scale3;
    this.scale3.opposite = this.scale2;
    this.scale4.opposite = this.scale1;
    this.add(this.move, this.scale1, this.scale2, this.scale3, this.scale4);
  }

  placeAtCorners(width: number, height: number): void {
    this.scale1.position.set(width / 2, height / 2, 0);
    this.scale2.position.set(-width / 2, height / 2, 0);
    this.scale3.position.set(width / 2, -height / 2, 0);
    this.scale4.position.set(-width / 2, -height / 2, 0);
  }
}

/** A picture to model against, with handles to move and scale it. Its larger side measures 1 before scaling. */
export class ReferenceImage extends Object3D {
  image: Mesh<PlaneGeometry, MeshBasicMaterial> | undefined;
  readonly gizmos = new ReferenceHandles();
  /** Attached by the owner. */
  _data: ReferenceImageData | undefined;
  readonly _blockedByTutorialsFeatures = {
    opacity: false,
    scale: false,
    lock: false,
    unlock: false,
    rotate: false,
    show: false,
    hide: false,
    remove: false,
  };

  /** `inFront` draws the picture over what it lies on, as the preview of a texture needs. */
  constructor(source: string, inFront: boolean, onReady: () => void, onError?: (error: unknown) => void) {
    super();
    this.add(this.gizmos);
    new TextureLoader().load(
      source,
      (map) => {
        const { width, height } = map.image;
        const larger = Math.max(width, height);
        const geometry = new PlaneGeometry(width / larger, height / larger);
        geometry.computeBoundingBox();
        // Of several views, those from behind must not have it in front of the model.
        const side = inFront ? DoubleSide : FrontSide;
        const material = new MeshBasicMaterial({ map, transparent: true, side, depthWrite: false });
        material.depthTest = !inFront;
        this.image = new Mesh(geometry, material);
        this.gizmos.placeAtCorners(width / larger, height / larger);
        this.add(this.image);
        onReady();
      },
      undefined,
      () => onError?.(new Error(`Unable to load the reference image ${source.slice(0, 100)}`)),
    );
  }

  override dispose(): void {
    super.dispose();
    this.image?.material.map?.dispose();
    this.traverse((node) => {
      if (!(node instanceof Mesh)) return;
      node.geometry.dispose();
      node.material.dispose();
    });
  }
}

class ReferencePlanes extends Object3D {
  readonly front: ReferencePlane;
  readonly back: ReferencePlane;
  readonly left: ReferencePlane;
  readonly right: ReferencePlane;
  readonly top: ReferencePlane;
  readonly bottom: ReferencePlane;

  constructor() {
    super();
    const geometry = new PlaneGeometry(1, 1);
    const material = new MeshBasicMaterial({ side: DoubleSide });
    const make = (name: ReferencePlaneName): ReferencePlane => {
      const plane = Object.assign(new Mesh(geometry, material), { _data: { name, xy: PLANE_AXES[name] } });
      this.add(plane);
      return plane;
    };
    this.front = make('front');
    this.back = make('back');
    this.left = make('left');
    this.right = make('right');
    this.top = make('top');
    this.bottom = make('bottom');
    this.visible = false;
  }
}

/** The reference images of the scene and the planes they lie on. */
export class ReferenceImages extends Object3D {
  readonly planes = new ReferencePlanes();
  readonly images = new Object3D();

  constructor() {
    super();
    this.add(this.planes, this.images);
  }

  updateImagesIndices(): void {
    for (const [index, image] of this.images.children.entries()) {
      if (image instanceof ReferenceImage && image._data) image._data.index = index;
    }
  }
}

THREEkv.ReferenceImages = ReferenceImages;
THREEkv.ReferenceImage = ReferenceImage;
