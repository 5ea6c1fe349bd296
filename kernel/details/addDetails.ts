import type { Object3D } from 'three';
import { THREEkv } from '../base/namespace';
import type { Mesh, Profile } from '../geometry/contracts';
import { isMesh } from '../geometry/isMesh';
import { CollapseVertices } from './collapseVertices';
import {
  DEFAULT_SETTINGS,
  type DetailHits,
  type DetailSettings,
  type DetailsDesk,
  type DetailsSurroundings,
  type EditOperation,
  type FurtherHits,
  type SnapSettings,
} from './contracts';
import { MeshAddVertex } from './meshAddVertex';
import { MeshDragEdge } from './meshDragEdge';
import { MeshDrawEdge } from './meshDrawEdge';
import { MeshDrawFace } from './meshDrawFace';
import { MeshRemoveEdge, MeshRemoveFace, MeshRemoveVertex } from './meshRemoval';
import { ProfileAddVertex } from './profileAddVertex';
import { ProfileDragEdge } from './profileDragEdge';
import { ProfileDrawEdge } from './profileDrawEdge';
import { collapseProfileVertices, moveProfileVertex, ProfileRemoveEdge, ProfileRemoveVertex } from './profileRemoval';
import { collapseMeshVertices, moveMeshVertices } from './vertexCollapse';

declare module '../base/namespace' {
  interface KernelMembers {
    AddDetails: typeof AddDetails;
  }
}

const MODE_SETTINGS = ['addRemoveMode', 'edgeVertexMode', 'edgeMode', 'removeMode', 'removeModeProfile'] as const;

/** The operations for a solid. */
function createMeshOperations(desk: DetailsDesk, mesh: Mesh) {
  return {
    meshDragEdge: new MeshDragEdge(desk, mesh),
    meshDrawFace: new MeshDrawFace(desk, mesh),
    meshDrawEdge: new MeshDrawEdge(desk, mesh),
    meshAddVertex: new MeshAddVertex(desk, mesh),
    meshRemoveEdge: new MeshRemoveEdge(desk, mesh),
    meshRemoveVertex: new MeshRemoveVertex(desk, mesh),
    meshRemoveFace: new MeshRemoveFace(desk, mesh),
    meshCollapseVertices: new CollapseVertices(desk, {
      merge: (first, second) => {
        const { moveOption, offsetValue } = desk.settings;
        const arrays = collapseMeshVertices(mesh.geometry, first, second, moveOption, offsetValue);
        return arrays && { mesh: arrays };
      },
      move: (vertex, place) => ({ mesh: moveMeshVertices(mesh.geometry, [vertex, place]) }),
    }),
  };
}

type MeshOperationName = keyof ReturnType<typeof createMeshOperations>;

function findMeshMode({
  addRemoveMode,
  edgeVertexMode,
  edgeMode,
  removeMode,
}: Readonly<DetailSettings>): MeshOperationName {
  if (addRemoveMode === 'collapse') return 'meshCollapseVertices';
  if (addRemoveMode === 'remove')
    return ({ edge: 'meshRemoveEdge', vertex: 'meshRemoveVertex', face: 'meshRemoveFace' } as const)[removeMode];
  if (edgeVertexMode !== 'edge') return edgeVertexMode === 'face' ? 'meshDrawFace' : 'meshAddVertex';
  return edgeMode === 'draw' ? 'meshDrawEdge' : 'meshDragEdge';
}

/** The operations for a sketch. */
function createProfileOperations(desk: DetailsDesk, profile: Profile) {
  return {
    profileDragEdge: new ProfileDragEdge(desk, profile),
    profileDrawEdge: new ProfileDrawEdge(desk, profile),
    profileAddVertex: new ProfileAddVertex(desk, profile),
    profileRemoveEdge: new ProfileRemoveEdge(desk, profile),
    profileRemoveVertex: new ProfileRemoveVertex(desk, profile),
    profileCollapseVertices: new CollapseVertices(desk, {
      merge: (first, second) => {
        const { moveOption, offsetValue } = desk.settings;
        return collapseProfileVertices(profile.geometry, first, second, moveOption, offsetValue);
      },
      move: (vertex, place) => moveProfileVertex(profile.geometry, vertex, place),
    }),
  };
}

type ProfileOperationName = keyof ReturnType<typeof createProfileOperations>;

function findProfileMode(settings: Readonly<DetailSettings>): ProfileOperationName {
  const { addRemoveMode, edgeVertexMode, edgeMode, removeModeProfile } = settings;
  if (addRemoveMode === 'collapse') return 'profileCollapseVertices';
  if (addRemoveMode === 'remove') return removeModeProfile === 'edge' ? 'profileRemoveEdge' : 'profileRemoveVertex';
  if (edgeVertexMode !== 'edge') return 'profileAddVertex';
  return edgeMode === 'draw' ? 'profileDrawEdge' : 'profileDragEdge';
}

/** All operations for the object, and the choice among them. */
function createOperations(desk: DetailsDesk): { all: EditOperation[]; choose(): EditOperation } {
  const { object, settings } = desk;
  if (isMesh(object)) {
    const operations = createMeshOperations(desk, object);
    return { all: Object.values(operations), choose: () => operations[findMeshMode(settings)] };
  }
  const operations = createProfileOperations(desk, object);
  return { all: Object.values(operations), choose: () => operations[findProfileMode(settings)] };
}

/** Edits the wire of one object: hands the pointer to the operation that the settings choose. */
export class AddDetails {
  readonly #desk: DetailsDesk;
  readonly #settings: DetailSettings = { ...DEFAULT_SETTINGS };
  readonly #snapSettings: SnapSettings = { snapToGuides: true, snapToVertices: true, snapToProfiles: true };
  readonly #operations: ReturnType<typeof createOperations>;
  #active: EditOperation;

  constructor(surroundings: DetailsSurroundings) {
    this.#desk = { ...surroundings, settings: this.#settings, snapSettings: this.#snapSettings };
    this.#operations = createOperations(this.#desk);
    this.#active = this.#operations.choose();
    this.setActiveMode();
  }

  get settings(): Readonly<DetailSettings> {
    return this.#settings;
  }

  get furtherHits(): readonly FurtherHits[] {
    return this.#active.furtherHits ?? [];
  }

  get dragSurface(): Object3D | undefined {
    return this.#active.dragSurface;
  }

  /** True when that has dropped what was begun. */
  setParameters(values: Partial<DetailSettings>): boolean {
    const isOtherMode = MODE_SETTINGS.some((name) => name in values && values[name] !== this.#settings[name]);
    const isOtherUnit = 'basedOn' in values && values.basedOn !== this.#settings.basedOn;
    Object.assign(this.#settings, values);
    if (isOtherMode || isOtherUnit) this.setActiveMode();
    return isOtherMode || isOtherUnit;
  }

  setSnapSettings(values: SnapSettings): void {
    Object.assign(this.#snapSettings, values);
  }

  hover(hits: DetailHits): void {
    this.#clearPreview(!!this.#active.keepsFirstMarker);
    this.#active.preview(hits, false);
  }

  press(hits: DetailHits): void {
    this.#desk.label.disable();
    if (hits.object.length > 0) this.#active.onMouseDown?.(hits);
  }

  drag(hits: DetailHits): void {
    this.#clearPreview(!!this.#active.keepsFirstMarker);
    if (hits.object.length > 0) this.#active.preview(hits, true);
  }

  release(hits: DetailHits): Promise<void> | undefined {
    this.#clearPreview(!!this.#active.keepsFirstMarker);
    return this.#active.stroke(hits) ?? undefined;
  }

  /** Enter was pressed; false when that drops what was begun. */
  takeReturn(typedValue: number): boolean {
    if (typedValue > 0) this.#active.takeTypedValue?.(typedValue);
    return !!this.#active.keepsOnReturn;
  }

  /** Drops what was begun. */
  resetData(): void {
    for (const operation of this.#operations.all) operation.clean?.();
    this.#clearPreview();
  }

  setActiveMode(): void {
    this.resetData();
    this.#active = this.#operations.choose();
    this.#showLabel();
    this.#active.activate?.();
  }

  clean(): void {
    this.resetData();
    this.#desk.label.hide();
    this.#desk.preview.close();
  }

  #clearPreview(keepsFirstMarker = false): void {
    this.#desk.preview.hideAll(keepsFirstMarker);
    this.#desk.marks.clear();
  }

  #showLabel(): void {
    const { label, gridSize, captionOf } = this.#desk;
    const { addRemoveMode, edgeVertexMode, edgeMode, basedOn } = this.#settings;
    label.hide();
    label.setMin(0);
    label.setMax(gridSize);
    label.setValue(0);
    label.disable();
    if (addRemoveMode !== 'add' || edgeVertexMode === 'vertex') return;
    if (edgeVertexMode === 'edge' && edgeMode === 'draw') label.show('angle', captionOf('angle'));
    else label.show(edgeVertexMode === 'edge' ? basedOn : 'length', captionOf('length'));
  }
}

THREEkv.AddDetails = AddDetails;
