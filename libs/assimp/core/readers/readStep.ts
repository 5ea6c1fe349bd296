/*
 * Runs the STEP module over a file and packs each solid it answers into raw binary and text files,
 * whose names begin with the solid's number, counted from 0.
 */
import type { Bytes } from '../../../native/messages';
import type { FileMap } from '../../contracts';
import { fromLinear, GREY } from '../model';

/** A solid as the STEP module answers it. */
interface StepMesh {
  name: string;
  color?: number[];
  attributes: { position: { array: number[] } };
  index: { array: number[] };
}

export interface StepModule {
  ReadStepFile(bytes: Uint8Array, options: null): { success: boolean; meshes: StepMesh[] };
}

/**
 * This takes the whole buffer, so it suits arrays that own theirs, as those made by "from" do.
 */
const toBytes = ({ buffer }: { buffer: ArrayBuffer }): Bytes => new Uint8Array(buffer);

/** Four files per solid: its points, its triangles, its colour and its name. */
export function readStep(bytes: Bytes, module: StepModule): FileMap {
  const { success, meshes = [] } = module.ReadStepFile(bytes, null);
  if (!success) throw new Error('The STEP file could not be read: it is damaged, or no STEP file.');
  const files: FileMap = {};
  for (const [number, { name, color, attributes, index }] of meshes.entries()) {
    // Just a colour from the module goes through fromLinear; GREY is written as it is.
    const shown = color ? fromLinear(color) : GREY;
    files[`${number}_vertices.bin`] = toBytes(Float32Array.from(attributes.position.array));
    files[`${number}_faces.bin`] = toBytes(Uint32Array.from(index.array));
    files[`${number}_color.bin`] = toBytes(Float32Array.from(shown));
    files[`${number}_name.txt`] = new TextEncoder().encode(name);
  }
  return files;
}
