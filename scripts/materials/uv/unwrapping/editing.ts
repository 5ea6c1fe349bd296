import { Color, type Intersection, Object3D, Plane, type Raycaster, Vector3 } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { BufferProfileGeometry } from '../../../../kernel/geometry/sketch/profileGeometry';
import { WideLine } from '../../../../kernel/scene/previewHelper';
import { Services } from '../../../core/services';
import type { InteractionFilterContext, PointerLike } from '../../../scene/pointer/interactionService';
import { offsetOf } from '../../../scene/pointer/pointerOffset';
import type { IslandSet } from './islandSet';
import type { TexturePicture } from './texturePicture';

/** The open layout, as the ways of editing it see it. */
export interface OpenLayout {
  readonly islands: IslandSet;
  readonly picture: TexturePicture;
  /** Gives the faces the coordinates of their islands: of all, or of those that have changed. */
  applyLayout(islands?: Iterable<number>): void;
  /** An edit is finished, and worth a stroke. */
  finishEdit(): void;
}

export const FORBIDDEN = new Color(0xff0000);
export const isOnLayout = (event: PointerLike): boolean => {
  const { x, y } = offsetOf(Services.uiHelper, event);
  return Services.mainService.getViewport().getVieportIndexFromMouseClick(x, y) === 0;
};

/** The grid's planes end with the workspace, which may be smaller than the picture. */
class Ground extends Object3D {
  readonly #plane = new Plane(new Vector3(0, 1, 0));

  override raycast({ ray }: Raycaster, hits: Intersection[]): void {
    const point = ray.intersectPlane(this.#plane, new Vector3());
    if (point) hits.push({ distance: ray.origin.distanceTo(point), point, object: this });
  }
}

const ground = new Ground();

/** The point of the layout under the pointer; none beside its view. */
export const readGround = (event: PointerLike): Vector3 | undefined =>
  isOnLayout(event) ? Services.threejsService.getIntersects(event, ground, false)[0]?.point : undefined;

type Filter = (event: PointerLike, context: InteractionFilterContext) => void;
/** Pixels; a press that goes farther turns the view. */
const LONGEST_CLICK = 3;

type EditingFilters = Partial<Record<'click' | 'mousedown' | 'mousemove' | 'mouseup' | 'mouseout', Filter>>;

/** Hands the pointer to one way of editing. Clicks that hit nothing end here: in the scene they would drop the selection. */
export function attachEditing(filters: EditingFilters) {
  let press: PointerLike | undefined;
  return Services.interactionService.attachToolFilters({
    mousedown(event, context) {
      press = event;
      filters.mousedown?.(event, context);
    },
    mousemove(event, context) {
      if (press && Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > LONGEST_CLICK)
        press = undefined;
      filters.mousemove?.(event, context);
    },
    mouseup(event, context) {
      if (press) {
        press = undefined;
        context.markEventHandled();
        filters.click?.(event, context);
      }
      filters.mouseup?.(event, context);
    },
    mouseout: (event, context) => filters.mouseout?.(event, context),
  });
}

/** The layout is only looked at: a click would else select another object under the open tool. */
export class Looking {
  readonly leave = attachEditing({});
}

/** Lines over everything else, to show what a click would take. */
export class HoverLines {
  readonly line: WideLine;

  constructor(linewidth: number, renderOrder: number) {
    const material = new LineMaterial({ linewidth, vertexColors: true, transparent: true, depthTest: false });
    this.line = new WideLine(new BufferProfileGeometry(), material);
    this.line.renderOrder = renderOrder;
    this.line.frustumCulled = false;
    this.line.visible = false;
  }

  show(ends: readonly Vector3[], color: Color): void {
    showLines(this.line, ends, color);
  }

  hide(): void {
    this.line.visible = false;
  }

  remove(): void {
    this.line.removeFromParent();
    this.line.geometry.dispose();
    this.line.material.dispose();
  }
}

export function showLines(line: WideLine, ends: readonly Vector3[], color: Color): void {
  const geometry = new BufferProfileGeometry();
  geometry.setPositions(ends.flatMap((end) => end.toArray()));
  geometry.setColors(ends.flatMap(() => color.toArray()));
  geometry.setSelection(new Uint8Array(ends.length));
  line.geometry.dispose();
  line.geometry = geometry;
  line.visible = ends.length > 0;
}
