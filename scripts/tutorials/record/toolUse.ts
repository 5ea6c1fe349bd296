/*
 * Gathers what is known of a started tool once, so that the steps of its use can be written
 * without repeating ids, name and category. A ToolUse holds no progress of its own: its methods
 * pass the stored identity on to the step recorders or to recording directly, and the steps land
 * in the order of the calls. Callers therefore have to activate first, finalize last and put picks
 * and settings between. beginUse is the usual way in for recorders with flat arguments, while
 * ToolUse.inside serves a tool that is already open.
 */
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { mapRegionLists, type RegionLists } from '../../../kernel/tutorial/regionLists';
import type { HitKind, ParameterValues, StepSelection } from '../../../kernel/tutorial/steps';
import { recordPressToolButton } from './buttonSteps';
import { recordMouseClick, recordMouseClickOnDetail } from './pointerSteps';
import { recording } from './recording';
import { omit, type ParameterLabels, SET_PARAMETERS, type StartedTool } from './stepTexts';
import { recordToolActivation, recordToolFinalization, recordToolParameterChange } from './toolSteps';

/** The edge, spline or arc that was picked as a path; the other two ids are -1. */
export interface PathPick {
  uuid: string;
  edgeId: number;
  splineId: number;
  arcId: number;
}

interface ParameterOptions {
  labels?: ParameterLabels;
  isAdvanced?: boolean;
  place?: string;
  extra?: ParameterValues;
}

/**
 * Phrases by the index of the point; there are three, so a plane is drawn with no more than three
 * points.
 */
const PLANE_POINTS = ['set first plane point', 'set second plane point', 'set third plane point'];

/** Writes the steps of one use of one tool. */
export class ToolUse {
  /**
   * Kept whole because activation also needs the placement and the hot key, which have no fields
   * of their own.
   */
  readonly #started: StartedTool;
  readonly #toolId: string;
  readonly #typeId: string;
  readonly #toolName: string;
  readonly category: string;

  constructor(...started: StartedTool) {
    this.#started = started;
    // The two gaps skip placement and hot key. The pattern depends on the order of StartedTool, so
    // a change of that tuple has to be followed here.
    [this.#toolId, this.#typeId, this.#toolName, , , this.category] = started;
  }

  /** For steps of a tool that is open already. */
  static inside(toolId: string, typeId: string, toolName: string, category: string): ToolUse {
    // Placement and hot key are unknown here, so an activation from such a use would describe a
    // plain toolbar button.
    return new ToolUse(toolId, typeId, toolName, undefined, undefined, category);
  }

  get tool(): { toolId: string; toolName: string } {
    return { toolId: this.#toolId, toolName: this.#toolName };
  }

  get typedTool(): { toolId: string; typeId: string; toolName: string } {
    return { toolId: this.#toolId, typeId: this.#typeId, toolName: this.#toolName };
  }

  activate(extra?: ParameterValues, selection?: StepSelection): void {
    // The false turns off the selection check; a selection reaches the step just when the caller
    // passes it. The group flag is left out, so the activation opens a group.
    recordToolActivation(...this.#started, false, extra, selection);
  }

  finalize(extra?: ParameterValues, selection?: StepSelection): void {
    recordToolFinalization(this.#toolId, this.#toolName, this.category, extra, selection);
  }

  /** A step for the values that differ, if any do. */
  set(values: ParameterValues, previous: ParameterValues, options: ParameterOptions = {}): void {
    const { labels, isAdvanced, place, extra } = options;
    const { category } = this;
    recordToolParameterChange(
      this.#toolId,
      this.#toolName,
      category,
      values,
      previous,
      labels,
      isAdvanced,
      place,
      extra,
    );
  }

  /** A step with an instruction of its own. */
  setAsTold(description: string, parameters: ParameterValues, additionalData: ParameterValues = {}): void {
    // Nothing is compared here, so the step is added even for unchanged values; callers check
    // first. The type id goes into the data just when there is one.
    recording.addStep('toolParameterChange', {
      title: SET_PARAMETERS,
      description,
      category: this.category,
      data: { ...(this.#typeId ? this.typedTool : this.tool), parameters, additionalData },
    });
  }

  press(buttonId: string, name: string, phrase: string, place?: string, extra?: ParameterValues): void {
    recordPressToolButton(buttonId, name, phrase, this.category, place, extra);
  }

  /**
   * The default replaces a missing extra alone; an explicit null is passed on as null.
   */
  click(hitKind: HitKind, point: PlainPoint, phrase: string, extra: ParameterValues | null = {}): void {
    const { category } = this;
    recordMouseClick(
      this.#toolId,
      this.#typeId,
      this.#toolName,
      category,
      hitKind,
      undefined,
      point,
      null,
      extra,
      phrase,
    );
  }

  clickDetail(uuid: string, detailType: string, ids: ParameterValues, phrase: string): void {
    recordMouseClickOnDetail(this.#toolId, this.#toolName, this.category, uuid, detailType, ids, phrase);
  }

  /** On the vertex, where the point was taken from one. */
  clickPoint(point: PlainPoint, vertexId: number, uuid: string, phrase: string): void {
    // A point taken from a vertex becomes a click on that vertex of the object, any other a click
    // at the coordinates. Vertex 0 is a real vertex, hence the comparison with -1.
    if (vertexId === -1) this.click('plane', point, phrase);
    else this.clickDetail(uuid, 'vertex', { detailType: 'vertex', vertexId }, phrase);
  }

  clickPath({ uuid, edgeId, splineId, arcId }: PathPick, phrase: string): void {
    // An edge wins over a spline, and a spline over an arc. Ids -1, 4, -1 give "spline"; with none
    // above -1 the pick would read as an arc, so one id has to be set.
    const curve = splineId > -1 ? 'spline' : 'arc';
    this.clickDetail(uuid, edgeId > -1 ? 'edge' : curve, { edgeId, splineId, arcId }, phrase);
  }

  drawPlane(buttonId: string, points: readonly PlainPoint[]): void {
    // The button comes first, since the clicks that follow are meant for the plane it starts.
    this.press(buttonId, 'Draw Plane', 'draw custom plane', 'Plane list');
    for (const [index, point] of points.entries()) this.click('plane', point, PLANE_POINTS[index]);
  }

  pickRegions(title: string, description: string, uuid: string, lists: Partial<RegionLists>): void {
    // Lists the caller left out become empty ones, so the step names each kind of region;
    // materials are then dropped from the data.
    const allLists = mapRegionLists((name) => lists[name] ?? []);
    recording.addStep('toolRegionSelection', {
      title,
      description,
      category: this.category,
      data: { ...this.typedTool, objectKey: recording.keyOf(uuid), ...omit(allLists, 'materials') },
    });
  }

  addSegment(title: string, description: string): void {
    recording.addStep('addStepOrSegment', { title, description, category: this.category, data: this.tool });
  }
}

/** Parts arguments that begin with a started tool into its use and the rest. */
export function beginUse<Rest extends unknown[]>(...all: [...StartedTool, ...Rest]): [ToolUse, ...Rest] {
  // The first six arguments make the use, and the rest keep their order and types, so a recorder
  // can destructure both in one line.
  const [toolId, typeId, name, placement, hotKey, category, ...rest] = all;
  return [new ToolUse(toolId, typeId, name, placement, hotKey, category), ...rest];
}
