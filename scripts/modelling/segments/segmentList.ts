import type { Vector3 } from 'three';
import { Services } from '../../core/services';
import { borrowPreviewHelper, returnPreviewHelper } from '../../selection/pointPicking/pointMarkers';
import type { SettingField } from '../../tools/heldSettings';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { readTold } from '../../ui/widgets/controlEvent';

interface SegmentRow {
  id: number;
  name: string;
  /** The outline's own setting. */
  setting: SettingField;
  /** It has so many parts that a loft may come out uneven. */
  warning: boolean;
  highlightedByTutorial: boolean;
}

/** What the panel's list binds. */
interface SegmentListModel {
  segments: SegmentRow[];
  segmentsSorted(event: Event): void;
  highlightSegment(event: Event, scope: { segment: SegmentRow }): void;
  clearHighlight(): void;
}

interface SegmentListUse {
  /** In the scene, line after line: both ends of each. */
  linesOf(segment: number): Vector3[];
  orderChanged(): void;
}

const LINE_WIDTH = 4;
let lists = 0;

/** The outlines of a tool in the order that its user gives them by dragging. Close it with the tool. */
export class SegmentList {
  readonly model: SegmentListModel = {
    segments: [],
    segmentsSorted: (event) => this.#take((readTold(event, 'order') as string[]).map(Number)),
    highlightSegment: (_, { segment }) => this.#highlight(segment.id),
    clearHighlight: () => this.#clearHighlight(),
  };
  readonly #subscriber = `segmentList${++lists}`;

  constructor(private readonly use: SegmentListUse) {
    borrowPreviewHelper();
    Services.eventManagerService.Tutorial.InvokeSegmentDragFromAutoPlay.subscribe(this.#subscriber, () => this.#play());
  }

  get order(): number[] {
    return this.model.segments.map(({ id }) => id);
  }

  /** The rows in the order in which the outlines were found. */
  show(rows: readonly Omit<SegmentRow, 'highlightedByTutorial'>[]): void {
    this.#clearHighlight();
    this.model.segments = rows.map((row) => ({ ...row, highlightedByTutorial: false }));
    if (!isTutorialPlaying()) return;
    Services.tutorialModeService.setSegmentsNamesMap(Object.fromEntries(rows.map(({ id, name }) => [id, name])));
  }

  markForTutorial(): void {
    const moved = isTutorialPlaying() && Services.tutorialModeService.getActiveStepData('dragSegment');
    for (const row of this.model.segments) {
      row.highlightedByTutorial = !!moved && String(moved.additionalData.segmentId) === String(row.id);
    }
  }

  close(): void {
    Services.eventManagerService.Tutorial.InvokeSegmentDragFromAutoPlay.unsubscribe(this.#subscriber);
    returnPreviewHelper();
  }

  #take(order: readonly number[]): void {
    if (isTutorialPlaying() && !Services.tutorialModeService.validateSegmentIndices(order)) return;
    const { segments } = this.model;
    this.model.segments = order.flatMap((id) => segments.find((segment) => segment.id === id) ?? []);
    this.use.orderChanged();
  }

  #play(): void {
    const step = Services.tutorialModeService.getActiveStepData('dragSegment');
    if (!step) return;
    const { segmentId, segmentIndex } = step.additionalData;
    const others = this.order.filter((id) => id !== Number(segmentId));
    this.#take(others.toSpliced(Number(segmentIndex), 0, Number(segmentId)));
  }

  #highlight(segment: number): void {
    const helper = Services.mainService.getPreviewHelper();
    const lines = helper._previewLineSegments3;
    const points = this.use.linesOf(segment);
    const color = Services.mainService.getHighlightColor().toArray();
    const drawn = lines.geometry;
    drawn.setPositions(points.flatMap((point) => point.toArray()));
    drawn.setColors(points.flatMap(() => color));
    drawn.setSelection(new Uint8Array(points.length));
    lines.geometry = drawn.quickClone();
    drawn.dispose();
    lines.material.linewidth = LINE_WIDTH;
    lines.renderOrder = 1;
    lines.visible = true;
    helper.add(lines);
  }

  #clearHighlight(): void {
    Services.mainService.getPreviewHelper()._previewLineSegments3.visible = false;
  }
}
