import { Object3D } from 'three';
import type { Mesh } from '../../../../kernel/geometry/contracts';
import { cornerCountOf } from '../../../../kernel/geometry/layout';
import type { IslandTransformation } from '../../../../kernel/uv/islandDeforming';
import { UnwrappingPreview, type UnwrappingPreviewData } from '../../../../kernel/uv/unwrappingPreview';
import { Services } from '../../../core/services';
import { type EditedObjects, findObject } from './editedObjects';
import { type IslandCounts, nameIsland, outlineColorOf, type UnwrapFaceGroup } from './faceGroups';
import type { TextureRectangle } from './texturePicture';

/** Of its cell, what an island of the grid fills. */
const CELL_SHARE = 0.95;
const UVS_PER_FACE = 8;

/** As the history keeps it: seven values in the order of the members. */
export type FaceGroupData = [
  relatedObjectUUID: string,
  faceIds: readonly number[],
  materialColor: string,
  color: string,
  materialLabel: string,
  name: string,
  isVisible: boolean,
];

/** The islands of the layout and what they say about the faces of the meshes. */
export class IslandSet {
  /** Holds the islands in the scene. */
  readonly group = new Object3D();
  readonly counts: IslandCounts;
  readonly previews: UnwrappingPreview[] = [];
  faceGroups: UnwrapFaceGroup[];
  readonly #edited: EditedObjects;

  constructor(edited: EditedObjects, faceGroups: UnwrapFaceGroup[] = [], counts: IslandCounts = {}) {
    this.#edited = edited;
    this.faceGroups = faceGroups;
    this.counts = counts;
  }

  meshOf(island: number): Mesh {
    const mesh = findObject(this.#edited, this.faceGroups[island].relatedObjectUUID);
    if (!mesh) throw new Error(`The island ${island} belongs to an object that is no longer edited.`);
    return mesh;
  }

  /** The places of the islands that show. */
  listVisible(): number[] {
    return [...this.previews.keys()].filter((island) => this.faceGroups[island].isVisible);
  }

  /** Appends the preview of the next face group, as `build` makes it; answers whether it could be built. */
  add(build: (preview: UnwrappingPreview, group: UnwrapFaceGroup, mesh: Mesh) => void): boolean {
    const island = this.previews.length;
    const preview = this.#createPreview();
    build(preview, this.faceGroups[island], this.meshOf(island));
    if (!preview.profileCreated) {
      preview.clean();
      return false;
    }
    this.#place(preview, island);
    return true;
  }

  addFromUVs(): void {
    while (this.previews.length < this.faceGroups.length)
      this.add((preview, { faceIds, color }, mesh) => preview.setFromFaceUVs(mesh, faceIds, color));
  }

  /** After the coordinates were written past the islands. */
  rebuildFromUVs(): void {
    for (const [island, preview] of this.previews.entries()) {
      const { faceIds, color } = this.faceGroups[island];
      preview.setFromFaceUVs(this.meshOf(island), faceIds, color);
      this.#settle(preview);
    }
  }

  /** Writes the places of the islands' corners as coordinates on the texture. */
  writeUVs({ minX, maxZ, side }: TextureRectangle, islands: Iterable<number> = this.previews.keys()): void {
    for (const island of islands) {
      const { profile, corners, meshFaceMap } = this.previews[island];
      const mesh = this.meshOf(island);
      const uvs = this.#edited.editFaceUVs(mesh);
      profile.updateMatrix();
      const { elements } = profile.matrix;
      const places = new Float64Array(profile.geometry.getVertexAmount() * 2);
      for (const [vertex, { x, z }] of profile.geometry.getVertices().entries()) {
        places[vertex * 2] = (elements[0] * x + elements[8] * z + elements[12] - minX) / side;
        places[vertex * 2 + 1] = (maxZ - elements[2] * x - elements[10] * z - elements[14]) / side;
      }
      for (const [place, face] of meshFaceMap.entries()) {
        for (let corner = 0; corner < 4; corner++) {
          const vertex = corners[place * 4 + corner];
          if (vertex < 0) continue;
          uvs[face * UVS_PER_FACE + corner * 2] = places[vertex * 2];
          uvs[face * UVS_PER_FACE + corner * 2 + 1] = places[vertex * 2 + 1];
        }
      }
      mesh.geometry.drawFaceUVs(meshFaceMap);
    }
  }

  /** Lays the visible islands out in rows, each stretched to fill its cell. */
  arrangeInGrid({ minX, maxZ, side }: TextureRectangle): void {
    const visible = this.listVisible();
    const columns = Math.ceil(Math.sqrt(visible.length));
    const rows = Math.ceil(visible.length / columns);
    for (const [place, island] of visible.entries()) {
      this.fit(island, (CELL_SHARE * side) / columns, (CELL_SHARE * side) / rows, {
        x: minX + ((place % columns) + 0.5) * (side / columns),
        z: maxZ - side + (Math.floor(place / columns) + 0.5) * (side / rows),
      });
    }
  }

  /** Stretches the island to that size and sets its centre. */
  fit(island: number, width: number, depth: number, centre?: { x: number; z: number }): void {
    const preview = this.previews[island];
    const { profile } = preview;
    const held = preview.hold();
    profile.scale.set(width / (held.width || 1), 1, depth / (held.depth || 1));
    if (centre) profile.position.set(centre.x, 0, centre.z);
    preview.bake();
  }

  /** Gives the chosen faces of each island an island of their own; answers them by the old islands, or nothing. */
  split(): number[][] | undefined {
    const added: UnwrapFaceGroup[] = [];
    const parted = this.faceGroups.map((group, island) => {
      const { selectedFacesMap } = this.previews[island];
      const chosen = group.faceIds.filter((face) => selectedFacesMap[face] === true);
      if (chosen.length === 0 || chosen.length === group.faceIds.length) return [];
      added.push({ ...group, faceIds: chosen, name: nameIsland(this.counts, group.materialLabel), isVisible: true });
      group.faceIds = group.faceIds.filter((face) => selectedFacesMap[face] !== true);
      return chosen;
    });
    if (added.length === 0) return undefined;
    this.faceGroups.push(...added);
    this.#removePreviews(0);
    this.addFromUVs();
    return parted;
  }

  setVisible(island: number, isVisible: boolean): void {
    this.faceGroups[island].isVisible = isVisible;
    this.previews[island].visible = isVisible;
  }

  showColors(colorProfiles: boolean): void {
    for (const [island, group] of this.faceGroups.entries()) {
      group.color = outlineColorOf(group.materialColor, colorProfiles);
      this.previews[island]?.updateProfileColor(group.color);
    }
  }

  showHandles(transformation?: IslandTransformation): void {
    for (const preview of this.previews) preview.updateGizmoVisibility(transformation);
  }

  scaleHandles(): void {
    const camera = Services.mainService.getViewport().views[0].camera;
    for (const preview of this.previews) preview.scaleGizmos(camera, readGizmoSize());
  }

  describeGroups(): FaceGroupData[] {
    return this.faceGroups.map(
      ({ relatedObjectUUID, faceIds, materialColor, color, materialLabel, name, isVisible }) => [
        relatedObjectUUID,
        faceIds,
        materialColor,
        color,
        materialLabel,
        name,
        isVisible,
      ],
    );
  }

  restore(groups: readonly FaceGroupData[], previews: readonly UnwrappingPreviewData[], counts: IslandCounts): void {
    this.faceGroups = groups.map(
      ([relatedObjectUUID, faceIds, materialColor, color, materialLabel, name, isVisible]) => ({
        relatedObjectUUID,
        faceIds,
        materialColor,
        color,
        materialLabel,
        name,
        isVisible,
      }),
    );
    for (const label of Object.keys(this.counts)) delete this.counts[label];
    Object.assign(this.counts, counts);
    this.#removePreviews(previews.length);
    for (const [island, data] of previews.entries()) {
      if (island === this.previews.length) this.#place(this.#createPreview(), island);
      this.previews[island].setFromSerializedData(data);
      this.setVisible(island, this.faceGroups[island].isVisible);
      this.#settle(this.previews[island]);
    }
  }

  release(): void {
    this.#removePreviews(0);
    this.faceGroups = [];
    this.group.clear();
    this.group.removeFromParent();
  }

  #createPreview = (): UnwrappingPreview =>
    new UnwrappingPreview(Services.materialService.prepareShaderMaterialForProfile());

  #place(preview: UnwrappingPreview, island: number): void {
    preview.visible = this.faceGroups[island].isVisible;
    this.previews.push(preview);
    this.group.add(preview);
    this.#settle(preview);
  }

  #settle(preview: UnwrappingPreview): void {
    preview.updateGizmoPosition();
    preview.scaleGizmos(Services.mainService.getViewport().views[0].camera, readGizmoSize());
  }

  #removePreviews(from: number): void {
    for (const preview of this.previews.splice(from)) {
      preview.removeFromParent();
      preview.clean();
    }
  }
}

export const readGizmoSize = (): string =>
  Services.preferencesService.getPreferencesSettings()?.changeGizmoSize ?? 'medium';

/** The corners of a face, in the order in which its coordinates are stored. */
export const cornersOf = ({ geometry }: Mesh, face: number): number[] =>
  Array.from({ length: cornerCountOf(geometry.getFaces(), face) }, (_, corner) => face * UVS_PER_FACE + corner * 2);
