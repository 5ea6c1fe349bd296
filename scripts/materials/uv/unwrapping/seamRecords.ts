import type { Mesh } from '../../../../kernel/geometry/contracts';
import { IN_EDGE, NUMBERS_PER_EDGE } from '../../../../kernel/geometry/layout';
import { Services } from '../../../core/services';
import type { MaterialRecord } from '../../material/materialRecords';
import { type EditedObjects, findObject, listFacesOfSlot } from './editedObjects';

/** Where one mesh is cut when its faces are laid flat. */
export interface UnwrapSeamRecord {
  /** By face, 1 for those of the tool's materials: only edges beside them take seams. */
  availableFaceMap: Uint8Array;
  seamEdgeMap: Record<number, true>;
  /** In the order in which they were added. */
  seamEdgeIds: number[];
}

/** What the history keeps of it; which faces are available never changes while the tool is open. */
export type SeamsData = Record<string, Omit<UnwrapSeamRecord, 'availableFaceMap'>>;

/** The seams of all meshes of the tool. */
export class SeamRecords {
  readonly records: Record<string, UnwrapSeamRecord> = {};
  readonly #edited: EditedObjects;
  #isHighlighted = false;

  constructor(edited: EditedObjects, materials: readonly MaterialRecord[]) {
    this.#edited = edited;
    for (const { meshData } of materials) {
      for (const [index, slot] of meshData) {
        const mesh = edited.objects[index];
        this.records[mesh.uuid] ??= {
          availableFaceMap: new Uint8Array(mesh.geometry.getFaceAmount()),
          seamEdgeMap: {},
          seamEdgeIds: [],
        };
        for (const face of listFacesOfSlot(edited, mesh, slot)) this.records[mesh.uuid].availableFaceMap[face] = 1;
      }
    }
  }

  isSeam = ({ uuid }: Mesh, edge: number): boolean => this.records[uuid]?.seamEdgeMap[edge] === true;

  isFaceAvailable = ({ uuid }: Mesh, face: number): boolean => this.records[uuid]?.availableFaceMap[face] === 1;

  isEdgeAvailable(mesh: Mesh, edge: number): boolean {
    const at = edge * NUMBERS_PER_EDGE;
    const [first, second] = [IN_EDGE.firstFace, IN_EDGE.secondFace].map((slot) => mesh.geometry.getEdges()[at + slot]);
    return this.isFaceAvailable(mesh, first) || (second >= 0 && this.isFaceAvailable(mesh, second));
  }

  set({ uuid }: Mesh, edges: Iterable<number>, isSeam: boolean): void {
    const record = this.records[uuid];
    if (!record) return;
    for (const edge of edges) {
      if (isSeam === (record.seamEdgeMap[edge] === true)) continue;
      if (isSeam) {
        record.seamEdgeMap[edge] = true;
        record.seamEdgeIds.push(edge);
      } else delete record.seamEdgeMap[edge];
    }
    if (!isSeam) record.seamEdgeIds = record.seamEdgeIds.filter((edge) => record.seamEdgeMap[edge]);
  }

  removeAll(): void {
    this.clearHighlight();
    for (const record of Object.values(this.records)) Object.assign(record, { seamEdgeMap: {}, seamEdgeIds: [] });
  }

  highlight(): void {
    this.#paint(true);
  }

  clearHighlight(): void {
    if (this.#isHighlighted) this.#paint(false);
  }

  copy(): SeamsData {
    return Object.fromEntries(
      Object.entries(this.records).map(([uuid, { seamEdgeMap, seamEdgeIds }]) => [
        uuid,
        { seamEdgeMap: { ...seamEdgeMap }, seamEdgeIds: [...seamEdgeIds] },
      ]),
    );
  }

  restore(data: SeamsData): void {
    for (const [uuid, { seamEdgeMap, seamEdgeIds }] of Object.entries(data)) {
      if (!this.records[uuid]) continue;
      Object.assign(this.records[uuid], { seamEdgeMap: { ...seamEdgeMap }, seamEdgeIds: [...seamEdgeIds] });
    }
  }

  #paint(isShown: boolean): void {
    this.#isHighlighted = isShown;
    for (const [uuid, { seamEdgeIds }] of Object.entries(this.records)) {
      const mesh = findObject(this.#edited, uuid);
      if (mesh) Services.materialService.changeEdgeColors(mesh, seamEdgeIds, isShown, isShown, undefined, false);
    }
  }
}
