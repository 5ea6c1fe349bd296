import { Box3, Vector3 } from 'three';
import type { Mesh, UvKind } from '../../../kernel/geometry/contracts';
import type { EditedMaterials } from '../material/editedMaterials';
import { slotOfFace } from '../material/materialRecords';

const UVS_PER_FACE = 8;
const corner = new Vector3();

/** x, y and z from and to, the tiles along u and v, and the turn in degrees. */
export type ProjectionParameters = number[];

/** In the object's own space, where the projections work. */
function measure({ geometry }: Mesh, faceIds?: readonly number[]): Box3 {
  if (!faceIds) {
    if (!geometry.boundingBox) geometry.computeBoundingBox();
    return geometry.boundingBox ?? new Box3();
  }
  const [box, vertices, faces] = [new Box3(), geometry.getVertices(), geometry.getFaces()];
  for (const face of faceIds) {
    for (const vertex of faces.subarray(face * 4, face * 4 + 4))
      if (vertex >= 0) box.expandByPoint(corner.fromArray(vertices, vertex * 3));
  }
  return box;
}

export function readProjectionParameters({ objects, pickedFaces }: EditedMaterials): ProjectionParameters[] {
  return objects.map((mesh) => {
    const { min, max } = measure(mesh, pickedFaces);
    return [min.x, max.x, min.y, max.y, min.z, max.z, 1, 1, 0];
  });
}

/**
 * The texture coordinates of the tool's objects, in versions. Each version is kept once, however many strokes name it;
 * that of the opening is the array of the geometry in the backup.
 */
export class UvVersions {
  readonly #materials: EditedMaterials;
  readonly #versions: (Float32Array | null)[][];
  /** Per object the version that it has; none after a write. */
  readonly #current: (number | undefined)[];

  constructor(materials: EditedMaterials) {
    this.#materials = materials;
    this.#versions = materials.objects.map(({ geometry }) => [
      geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null,
    ]);
    this.#current = materials.objects.map(() => 0);
  }

  /** Per object the number of its present version. */
  capture(): number[] {
    return this.#materials.objects.map(({ geometry }, index) => {
      this.#current[index] ??= this.#versions[index].push(geometry.getFaceUVs()?.slice() ?? null) - 1;
      return this.#current[index];
    });
  }

  restore(versions: readonly number[]): void {
    for (const [index, version] of versions.entries()) {
      if (this.#current[index] === version) continue;
      const { geometry } = this.#materials.objects[index];
      const uvs = this.edit(index);
      uvs.set(this.#versions[index][version] ?? new Float32Array(uvs.length));
      geometry.drawFaceUVs();
      this.#current[index] = version;
    }
  }

  project(kind: UvKind, parameters: readonly ProjectionParameters[]): void {
    this.#materials.forEachSlot((mesh, slot, index) => {
      this.edit(index);
      mesh.geometry.computeUVs(this.#materials.pickedFaces, kind, parameters[index], slot);
    });
  }

  /** Gives the faces of the current record what they have in those versions; an object without one is left alone. */
  copyFrom(versions: readonly (number | undefined)[]): void {
    this.#materials.forEachSlot((mesh, slot, index) => {
      const version = versions[index];
      const source = version === undefined ? null : this.#versions[index][version];
      if (!source || version === this.#current[index]) return;
      const uvs = this.edit(index);
      const { pickedFaces } = this.#materials;
      for (let place = 0; place < (pickedFaces?.length ?? mesh.geometry.getFaceAmount()); place++) {
        const face = pickedFaces ? pickedFaces[place] : place;
        if (slotOfFace(mesh, face) !== slot) continue;
        for (let at = face * UVS_PER_FACE; at < (face + 1) * UVS_PER_FACE; at++) uvs[at] = source[at];
      }
      mesh.geometry.drawFaceUVs();
    });
  }

  /** The live coordinates of an object, for the caller to write into and to draw. */
  edit(index: number): Float32Array {
    const mesh = this.#materials.objects[index];
    this.#materials.makeEditable(mesh);
    const { geometry } = mesh;
    const present = geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null;
    if (present && this.#current[index] === undefined) return present;
    // A geometry that was cloned before the tool opened its panel holds the first version itself.
    const uvs = present === this.#versions[index][0] ? present?.slice() : present;
    const own = uvs ?? new Float32Array(geometry.getFaceAmount() * UVS_PER_FACE);
    geometry.setFaceUVsUsed(true);
    geometry.setFaceUVs(own);
    this.#current[index] = undefined;
    return own;
  }
}
