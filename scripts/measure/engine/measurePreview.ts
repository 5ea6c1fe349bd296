import type { Vector3 } from 'three';
import { THREEkv } from '../../../kernel/base/namespace';
import { ARC_POINTS, findAngleAxes, measureAngle, writeArc } from '../../../kernel/dimension/measureAngle';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import type { PreviewHelper } from '../../../kernel/scene/previewHelper';
import { Services } from '../../core/services';
import {
  borrowPreviewHelper,
  drawLine,
  prepareLine,
  prepareMarker,
  returnPreviewHelper,
  SNAPPED_COLOR,
  showMarker,
} from '../../selection/pointPicking/pointMarkers';
import type { MeasurePoint } from './measurePoint';

const GUIDE_COLOR = 0x4444ff;
const POINT_ORDER = 0.8;

/** What shows of a measurement in the view: its points, lines and arc, and what helps to find the next point. */
export class MeasurePreview {
  readonly #helper: PreviewHelper = borrowPreviewHelper();
  readonly #pointer: PreviewHelper['_previewCube'];
  readonly #points: readonly PreviewHelper['_previewCube'][];
  readonly #lines: PreviewHelper['_previewLine'];
  readonly #arc: PreviewHelper['_previewLine'];
  readonly #level: PreviewHelper['_previewLine'];
  readonly #levelMarker: PreviewHelper['_previewCube'];

  constructor() {
    const helper = this.#helper;
    const { DIMENSION_POINT_COLOR: point, DIMENSION_LINE_COLOR: line, DIMENSION_ARC_COLOR: arc } = THREEkv;
    this.#pointer = prepareMarker(helper._previewCube);
    this.#pointer.material.color.set(point);
    this.#points = [helper._previewCube2, helper._previewCube3, helper._previewCube4].map((marker) => {
      prepareMarker(marker, undefined, POINT_ORDER).material.color.set(point);
      return marker;
    });
    this.#lines = prepareLine(helper._previewLine, undefined, 4);
    this.#lines.material.color.set(line);
    this.#arc = prepareLine(helper._previewLine2, undefined, ARC_POINTS);
    this.#arc.material.color.set(arc);
    this.#level = prepareLine(helper._previewLine3, GUIDE_COLOR);
    this.#levelMarker = prepareMarker(helper._previewCube5, GUIDE_COLOR, POINT_ORDER);
    const guides = helper._previewLineSegments3;
    guides.material.linewidth = 2;
    guides.renderOrder = 1;
    guides.visible = false;
    helper.add(guides);
  }

  get guides(): PreviewHelper['_previewLineSegments3'] {
    return this.#helper._previewLineSegments3;
  }

  showPointer(point: Vector3 | undefined, isSnapped = false): void {
    this.#pointer.visible = false;
    if (!point) return;
    if (isSnapped) this.#pointer.material.color.setHex(SNAPPED_COLOR);
    else this.#pointer.material.color.set(THREEkv.DIMENSION_POINT_COLOR);
    showMarker(this.#pointer, point);
  }

  /** The measurement as it would be with these points; the last one may be where the pointer is. */
  showPoints(points: readonly Vector3[], drawingNormal: Vector3): void {
    for (const [at, marker] of this.#points.entries()) {
      marker.visible = false;
      if (points[at]) showMarker(marker, points[at]);
    }
    this.#lines.visible = this.#arc.visible = false;
    const [first, middle = first, last = middle] = points;
    if (points.length > 1) drawLine(this.#lines, first, middle, middle, last);
    if (points.length < 3) return;
    const axes = findAngleAxes(first, middle, last, drawingNormal);
    writeArc(this.#arc.geometry.getAttribute('position'), middle, axes, measureAngle(first, middle, last));
    drawLine(this.#arc);
  }

  /** Lines through a point to the walls of the workspace, along which the next point can be laid. */
  showGuides({ position, vertexId }: MeasurePoint, object: SceneObject | undefined): void {
    const { mainService, rendererService } = Services;
    const { width, height } = rendererService.canvas;
    this.#helper.setIntersectLines(object, undefined, position, vertexId, mainService.getGridSize());
    this.guides.material.resolution.set(width, height);
  }

  hideGuides(): void {
    this.guides.visible = false;
    this.showLevel();
  }

  /** The vertex that the pointer on a guide is level with. */
  showLevel(vertex?: Vector3, point?: Vector3): void {
    this.#level.visible = this.#levelMarker.visible = false;
    if (!vertex || !point) return;
    drawLine(this.#level, vertex, point);
    showMarker(this.#levelMarker, vertex);
  }

  close(): void {
    returnPreviewHelper();
  }
}
