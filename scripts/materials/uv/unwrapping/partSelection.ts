import { FrustumTest } from '../../../../kernel/region/frustum';
import { Services } from '../../../core/services';
import type { InteractionFilterContext, PointerLike } from '../../../scene/pointer/interactionService';
import type { Corners } from '../../../selection/frustumSelectionService';
import { isTutorialPlaying } from '../../../tools/tutorialGate';
import { attachEditing, isOnLayout, type OpenLayout } from './editing';

interface PointedFace {
  island: number;
  face: number;
}

/** Clicks and rectangles pick faces of the islands, to be split off. */
export class PartSelection {
  readonly #layout: OpenLayout;
  readonly #detach: () => void;
  #isOver = false;

  constructor(layout: OpenLayout) {
    this.#layout = layout;
    this.#detach = attachEditing({
      mousedown: (event, context) => this.#click(event, context),
      mousemove: (event) => this.#hover(event),
    });
    this.markAskedFaces();
  }

  leave(): void {
    this.#isOver = true;
    this.#detach();
    this.#clearHover();
    for (const preview of this.#layout.islands.previews) {
      preview.resetFaceSelection();
      preview.resetTutorialHighlight();
    }
  }

  /** A rectangle drawn to the right takes the faces wholly inside it, one drawn to the left all that it touches. */
  pick(...corners: Corners): void {
    const { hotKeysService, gpuSelectionService, tutorialModeService: player } = Services;
    const { islands } = this.#layout;
    const isDeselecting = hotKeysService.isAltDown() || hotKeysService.isPlatformModifierDown();
    if (isDeselecting && isTutorialPlaying()) return;
    const isWindow = corners[0] <= corners[2];
    const previews = islands.listVisible().map((island) => islands.previews[island]);
    gpuSelectionService.pick(
      ...corners,
      previews.map(({ selectionMesh }) => selectionMesh),
      (picked) => {
        if (this.#isOver) return;
        const frustum = Services.frustumSelectionService.initPlanes(...corners);
        for (const preview of previews) {
          const island = islands.previews.indexOf(preview);
          const test = new FrustumTest(frustum, preview.selectionMesh);
          const isInside = (place: number) =>
            preview.corners
              .subarray(place * 4, place * 4 + 4)
              .every((vertex) => vertex < 0 || test.holdsVertex(vertex));
          const faces = (picked[preview.selectionMesh.uuid] ?? [])
            .filter((place) => !isWindow || isInside(place))
            .map((place) => preview.meshFaceMap[place])
            .filter((face) => !isTutorialPlaying() || player.canUnwrappingRegionBeSelected(island, face));
          const mesh = islands.meshOf(island);
          if (isDeselecting) preview.deselectFaces(mesh, faces);
          else preview.selectFaces(mesh, faces);
        }
        this.#report();
      },
    );
  }

  markAskedFaces(): void {
    const { islands } = this.#layout;
    const asked = isTutorialPlaying() ? Services.tutorialModeService.getAvailableUnwrappingSelection() : undefined;
    for (const [island, preview] of islands.previews.entries())
      if (asked?.[island]) preview.updateTutorialHighlight(islands.meshOf(island), asked[island]);
  }

  /** Picks what the tutorial asks for. */
  play(): void {
    const { tutorialModeService: player } = Services;
    const { islands } = this.#layout;
    const asked = player.getAvailableUnwrappingSelection() ?? {};
    for (const [island, preview] of islands.previews.entries()) {
      if (!asked[island]) continue;
      preview.resetFaceSelection();
      preview.selectFaces(islands.meshOf(island), Object.keys(asked[island]).map(Number));
      preview.resetTutorialHighlight();
    }
    player.validateUnwrappingSelection(asked);
  }

  #find(event: PointerLike): PointedFace | undefined {
    if (!isOnLayout(event)) return undefined;
    const { islands } = this.#layout;
    const visible = islands.listVisible();
    const meshes = visible.map((island) => islands.previews[island].selectionMesh);
    const [hit] = Services.threejsService.getIntersects(event, meshes, false);
    if (!hit) return undefined;
    const island = visible[meshes.indexOf(hit.object)];
    return { island, face: islands.previews[island].meshFaceMap[hit.faceIndex ?? 0] };
  }

  #click(event: PointerLike, context: InteractionFilterContext): void {
    const pointed = this.#find(event);
    if (!pointed) return;
    context.markEventHandled();
    const { island, face } = pointed;
    const preview = this.#layout.islands.previews[island];
    const { tutorialModeService: player } = Services;
    const isRefused = !player.canUnwrappingRegionBeSelected(island, face) || preview.selectedFacesMap[face];
    if (isTutorialPlaying() && isRefused) return;
    preview.toggleFaceSelection(this.#layout.islands.meshOf(island), face);
    this.#report();
  }

  #report(): void {
    if (!isTutorialPlaying()) return;
    const { islands } = this.#layout;
    const selection = Object.fromEntries(
      islands.previews.map(({ selectedFacesMap }, island) => [island, { ...selectedFacesMap }]),
    );
    if (!Services.tutorialModeService.validateUnwrappingSelection(selection)) this.markAskedFaces();
    else for (const preview of islands.previews) preview.resetTutorialHighlight();
  }

  #hover(event: PointerLike): void {
    this.#clearHover();
    const pointed = this.#find(event);
    if (!pointed) return;
    const mesh = this.#layout.islands.meshOf(pointed.island);
    Services.faceSelectionService.highlightFaces(mesh, [pointed.face]);
    this.#layout.islands.previews[pointed.island].highlightFace(mesh, pointed.face);
  }

  #clearHover(): void {
    Services.faceSelectionService.clearHighlight();
    for (const preview of this.#layout.islands.previews) preview.clearFaceHighlight();
  }
}
