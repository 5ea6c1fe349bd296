import { Box3, Group, Matrix4, type Mesh, Vector3 } from 'three';
import { disposeAll } from '../state/disposeAll';
import { randomId } from '../state/page';
import { FileSource, type SlicerFileRecord } from './filesStorage';
import type { Placement } from './objectsMetadata';

const vertex = new Vector3();
const turn = new Matrix4();

/** One thing on the plate: a mesh, or all the meshes of a batch as one piece. */
export class SlicerObject {
  readonly id = randomId();
  /** Its position, scale and rotation place the meshes on the plate. */
  readonly object = new Group();
  keep_centered = true;
  /** The user has chosen no place for it. */
  is_arranged = true;
  readonly batch_id: string;
  readonly source_files: string[];
  readonly source: FileSource;

  constructor(
    readonly manager: { updated(object: SlicerObject): void },
    record: SlicerFileRecord,
    /** The index of its entry in the batch's metadata. */
    readonly slot: number,
    readonly meshes: readonly Mesh[],
  ) {
    this.batch_id = record.id;
    this.source_files = Object.keys(record.files);
    this.source = record.source ?? FileSource.CORVANE_WITH_EXPORT;
    for (const mesh of meshes) this.object.add(mesh);
  }

  /** As messages call it. */
  get name(): string {
    return (this.meshes.length === 1 && this.meshes[0].name) || this.source_files[0];
  }

  get placement(): Placement {
    const [position, scale, rotation] = [this.object.position, this.object.scale, this.object.rotation].map(
      ({ x, y, z }) => ({ x, y, z }),
    );
    return { position, scale, rotation, keep_centered: this.keep_centered, is_arranged: this.is_arranged };
  }

  set placement({ position, scale, rotation, keep_centered, is_arranged = keep_centered }: Placement) {
    this.object.position.copy(position);
    this.object.scale.copy(scale);
    this.object.rotation.set(rotation.x, rotation.y, rotation.z);
    this.keep_centered = keep_centered;
    this.is_arranged = is_arranged;
  }

  /** The box of the turned object, neither scaled nor moved. */
  measure(box: Box3): Box3 {
    box.makeEmpty();
    for (const mesh of this.meshes) {
      mesh.updateMatrix();
      turn.makeRotationFromEuler(this.object.rotation).multiply(mesh.matrix);
      const positions = mesh.geometry.attributes['position'];
      for (let index = 0; index < positions.count; index++) {
        vertex.fromBufferAttribute(positions, index).applyMatrix4(turn);
        if (Number.isFinite(vertex.x + vertex.y + vertex.z)) box.expandByPoint(vertex);
      }
    }
    return box.isEmpty() ? box.expandByPoint(vertex.set(0, 0, 0)) : box;
  }

  /** Along the axes of the plate. */
  get size(): Vector3 {
    return this.measure(new Box3()).getSize(new Vector3()).multiply(this.object.scale);
  }

  updated(): void {
    this.manager.updated(this);
  }

  dispose(): void {
    disposeAll(this.object);
  }
}
