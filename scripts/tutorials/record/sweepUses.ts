/*
 * Turns the settings of one use of a revolve, mirror, follow-path, loft or bridge tool into the
 * tutorial steps that reach the same result. The exported recorders take flat arguments that begin
 * with those of the started tool, and beginUse parts them into a ToolUse and the rest. Activation
 * is written first and finalization last, with picks, button presses and settings between them in
 * the order a learner has to do them. Settings compared with their previous values or defaults
 * give no step when unchanged. Loft and bridge share the steps for ordering segments and for
 * values of a single segment.
 */
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import type { RegionLists } from '../../../kernel/tutorial/regionLists';
import type { ParameterValues } from '../../../kernel/tutorial/steps';
import { recordDragDetaileGizmo } from './pointerSteps';
import { recording } from './recording';
import {
  findChanges,
  labelFromName,
  labelOf,
  omit,
  type ParameterLabels,
  pick,
  SET_PARAMETERS,
  type StartedTool,
} from './stepTexts';
import { beginUse, type ToolUse } from './toolUse';

/** The edge's id is -1 for a line that was drawn. */
interface MirrorLine {
  isSet: boolean;
  edgeId: number;
  meshUUID: string;
  pointA: PlainPoint;
  pointB: PlainPoint;
}

/** The vertex's id is -1 for a free point. */
interface MirrorPoint {
  isSet: boolean;
  vertexId: number;
  meshUUID: string;
  point: PlainPoint;
}

/**
 * The two flags are independent: needToRecord asks for the steps that add the rail, removed for
 * the step that takes it away.
 */
interface LoftRail {
  railID: number;
  removed: boolean;
  needToRecord: boolean;
  profileUUID: string;
  type: string;
  edgeId: number;
  splineId: number;
  arcId: number;
}

type Segment = { _ID: number | string };
type Settings = [newValues: ParameterValues, defaults: ParameterValues, labels: ParameterLabels | undefined];
/**
 * The index is the new place and the value is the segment's place before the reordering, so [2, 0,
 * 1] says that the last of three segments now comes first.
 */
type Order = readonly (number | string)[];
/**
 * Labelled tuples such as this one are spread into the recorders' argument lists, so callers pass
 * the members one after another and not as an array.
 */
type Sources = [uuids: readonly string[], regions: Partial<RegionLists> | null];

/**
 * The value's text is the key into the value labels, so true is looked up as "true". A value that
 * has a label is told with the name made from the parameter's own name; the name labels are
 * consulted just for values without one.
 */
function setRevolveValues(use: ToolUse, changes: ParameterValues, names: ParameterLabels, values: ParameterLabels) {
  const told = Object.entries(changes).map(([name, value]) => {
    const valueLabel = values[String(value)];
    return valueLabel ? `${labelFromName(name)} to ${valueLabel}` : `${labelOf(name, names)} to ${value}`;
  });
  use.setAsTold(`Set ${told.join(', ')}.`, changes);
}

/** The edge's id is -1 when none was chosen; the offsets are by the index of the gizmo. */
export function recordRevolveChanges(
  ...all: [
    ...StartedTool,
    newValues: ParameterValues,
    previousValues: ParameterValues,
    edgeId: number,
    uuid: string,
    nameLabels: ParameterLabels,
    valueLabels: ParameterLabels,
    drawEdge: boolean,
    firstPoint?: PlainPoint,
    secondPoint?: PlainPoint,
    gizmoOffsets?: readonly number[],
  ]
): void {
  const [use, values, previous, edgeId, uuid, nameLabels, valueLabels, isDrawn, from, to, offsets] = beginUse(...all);
  // Choosing and drawing an edge begin with the same button; the verb is the one difference
  // between the two instructions.
  const press = (verb: string) =>
    use.press('revolveAroundEdge', 'Revolve Around Edge', `${verb} the edge you want to Revolve around`);
  use.activate();
  if (edgeId !== -1) {
    press('choose');
    use.pickRegions('Choose edge', 'Click on edge to choose it', uuid, { edges: [edgeId] });
  }
  // Without both points there is nothing to click, so a drawn edge that lacks one of them gets no
  // drawing steps.
  if (isDrawn && from && to) {
    press('draw');
    // Both sides are given literally, so this step is written whatever the recorded values say; it
    // has to precede the two clicks that draw the line.
    use.set({ edgeMode: 'draw' }, { edgeMode: 'choose' });
    use.click('plane', from, 'draw revolve line');
    use.click('plane', to, 'draw revolve line ');
  }
  // createCopy is taken out before the comparison, so a change of it leaves no trace in the steps
  // of this tool.
  const changes = findChanges(omit(values, 'createCopy'), previous);
  if (changes) setRevolveValues(use, changes, nameLabels, valueLabels);
  const { toolId, toolName } = use.tool;
  // Gizmo drags count just when the axis was neither chosen nor drawn. Offsets [0, 5] give one
  // step, a drag of gizmo 1 by 5, because a zero means that gizmo was not moved.
  for (const [gizmoId, delta] of edgeId === -1 && !isDrawn && offsets ? offsets.entries() : []) {
    if (delta !== 0) recordDragDetaileGizmo(toolId, toolName, { gizmoId, delta }, 'move revole axis');
  }
  use.finalize();
}

export function recordMirrorChanges(
  ...all: [
    ...StartedTool,
    newValues: ParameterValues,
    previousValues: ParameterValues,
    line: MirrorLine,
    pivot: MirrorPoint,
    plane: Record<'pointA' | 'pointB' | 'pointC', PlainPoint>,
    directionLabels?: ParameterLabels,
  ]
): void {
  const [use, values, previous, line, pivot, plane, directionLabels] = beginUse(...all);
  // Writes one step for those of the named values that differ from the previous ones, and none
  // when they are equal, so the calls below need no checks of their own.
  const set = (...names: string[]) => use.set(pick(values, ...names), previous);
  const { mirrorMode, direction, createCopy } = values;
  use.activate();
  // The three modes exclude each other. A line or point mode whose line or pivot is not set falls
  // through, and the recording then holds just activation and finalization.
  if (mirrorMode === 'plane') {
    set('createCopy');
    // A custom direction is taught by drawing its plane through three points; any other is told by
    // its label, or by the raw value where no label is given.
    if (direction !== previous.direction) {
      if (direction === 'custom') use.drawPlane('mirrorDrawPlane', [plane.pointA, plane.pointB, plane.pointC]);
      else use.setAsTold(`Set Direction to ${directionLabels?.[String(direction)] ?? direction}.`, { direction });
    }
    // The rotations are told just for a mirror that creates a copy; otherwise they are left out
    // even if they differ.
    set('offset', ...(createCopy ? ['rotateX', 'rotateY'] : []));
  } else if (mirrorMode === 'line' && line.isSet) {
    // The mode comes before the pick, since the edge or the two clicks belong to line mode.
    set('mirrorMode');
    if (line.edgeId !== -1) {
      use.pickRegions('Choose edge', 'Click on highlighted edge to choose it', line.meshUUID, { edges: [line.edgeId] });
    } else {
      // Drawing needs the edge mode set first; picking an existing edge writes no such step.
      set('edgeMode');
      for (const point of [line.pointA, line.pointB]) use.click('plane', point, 'draw mirror line');
    }
    set('createCopy');
  } else if (mirrorMode === 'point' && pivot.isSet) {
    set('mirrorMode');
    use.clickPoint(pivot.point, pivot.vertexId, pivot.meshUUID, 'choose mirror point');
    set('createCopy');
  }
  use.finalize();
}

/**
 * Stores the sources as recording keys in place of their uuids, and turns null regions into
 * undefined, so that the selection simply has none.
 */
function activateOn(use: ToolUse, ...[uuids, regions]: Sources): void {
  use.activate(undefined, { selectedObjects: recording.keysOf(uuids), selectedRegions: regions ?? undefined });
}

/** The objects are the moved one and its path; a picked origin or plane has to be there before the other settings. */
export function recordFollowPathChanges(
  ...all: [
    ...StartedTool,
    newValues: ParameterValues,
    defaults: ParameterValues,
    uuids: readonly string[],
    origin?: PlainPoint,
    planePoints?: readonly PlainPoint[],
  ]
): void {
  const [use, values, defaults, uuids, origin, planePoints] = beginUse(...all);
  const labels = { pivot: 'Use Pivot' };
  // The keys are taken by position, so the moved object must come first in uuids and its path
  // second.
  const [firstObject, secondObject] = recording.keysOf(uuids);
  // The same pair goes with activation, settings and finalization, though not with the presses and
  // clicks between them.
  const extra = { firstObject, secondObject };
  use.activate(extra);
  use.set(pick(values, 'mode'), defaults, { extra });
  if (planePoints) use.drawPlane('followPathDrawPlane', planePoints);
  if (origin) {
    use.press('setFollowPathOrigin', 'Set Origin', 'select origin point');
    use.click('plane', origin, 'set origin point');
  }
  // The mode was set above, and a drawn plane already stands for the direction, so neither is told
  // a second time.
  use.set(omit(values, 'mode', ...(planePoints ? ['direction'] : [])), defaults, { labels, extra });
  use.finalize(extra);
}

/** One step for each segment that is not in its place when those before it are. */
function recordOrder(use: ToolUse, order: Order): void {
  // A model of the list as the learner sees it, updated after each step. For order [2, 0, 1] it
  // starts as [0, 1, 2]; moving 2 to the front makes it [2, 0, 1], the rest is then in place, and
  // one step is enough. For [2, 1, 0] a second step moves 1 behind 2.
  const working = order.map((_, index) => index);
  for (const [segmentIndex, segmentId] of order.map(Number).entries()) {
    if (working[segmentIndex] === segmentId) continue;
    const target = segmentIndex === 0 ? 'first position' : 'position after |prevSegmentName|';
    recording.addStep('dragSegment', {
      title: 'Move segment',
      description: `Move |segmentName| to ${target}.`,
      category: use.category,
      data: { ...use.typedTool, additionalData: { segmentId, segmentIndex } },
    });
    // Taking the segment out before putting it in keeps every id once in the list. This relies on
    // the ids being the numbers from 0 up to the length of the order less one.
    working.splice(working.indexOf(segmentId), 1);
    working.splice(segmentIndex, 0, segmentId);
  }
}

/**
 * Compares nothing: callers decide whether the value is worth a step. The parameter's name carries
 * the segment's index in the list, while its _ID travels in additionalData, so the two may differ.
 */
function setSegmentValue(use: ToolUse, { _ID }: Segment, label: string, name: string, value: unknown): void {
  recording.addStep('segmentParameterChange', {
    title: SET_PARAMETERS,
    description: `Set Segment |segmentName| ${label} to ${value}.`,
    category: use.category,
    data: { ...use.typedTool, parameters: { [name]: value }, additionalData: { segmentId: _ID } },
  });
}

/**
 * Additions are written before removals, whatever their order in the list, and a rail with both
 * flags gets both.
 */
function recordRails(use: ToolUse, rails: readonly LoftRail[]): void {
  const phrase = 'add profile to use as a rail';
  for (const { profileUUID, type, edgeId, splineId, arcId } of rails.filter(({ needToRecord }) => needToRecord)) {
    use.press('addRailLOFT', 'Add Rail', phrase);
    use.clickDetail(profileUUID, type, { edgeId, splineId, arcId }, phrase);
  }
  for (const { railID } of rails.filter(({ removed }) => removed)) {
    // The rail's id is part of the button's id: rail 3 is removed with removeLoftRail_3.
    use.press(`removeLoftRail_${railID}`, 'Remove Rail', 'remove profile from rail list');
  }
}

export function recordLoftChanged(
  ...all: [
    ...StartedTool,
    ...Settings,
    segments: readonly (Segment & { _interpolate_edges: boolean })[],
    order: Order,
    rails: readonly LoftRail[],
    ...Sources,
    convert?: boolean,
  ]
): void {
  const [use, values, defaults, labels, segments, order, rails, uuids, regions, isConverted] = beginUse(...all);
  activateOn(use, uuids, regions);
  if (isConverted) {
    const phrase = 'convert line segments to a spline';
    use.press('convertToSplineLOFT', 'Convert', phrase, undefined, { keepsOrder: true });
  }
  // Reordering comes before the steps for single segments, so those are played on the final order.
  recordOrder(use, order);
  for (const [index, segment] of segments.entries()) {
    if (segment._interpolate_edges) setSegmentValue(use, segment, 'Sharp corners', `segment_${index}_smoothOut`, true);
  }
  recordRails(use, rails);
  // With a bevel offset of exactly 0 the amount is not told, even when it differs from its
  // default.
  use.set(values.bevelOffset === 0 ? omit(values, 'bevelAmount') : values, defaults, { labels, place: 'Settings' });
  use.finalize();
}

export function recordBridgeChanged(
  ...all: [
    ...StartedTool,
    ...Settings,
    segments: readonly (Segment & { _rotation: number })[],
    order: Order,
    ...Sources,
  ]
): void {
  const [use, values, defaults, labels, segments, order, uuids, regions] = beginUse(...all);
  activateOn(use, uuids, regions);
  recordOrder(use, order);
  for (const [index, segment] of segments.entries()) {
    const { _rotation } = segment;
    if (_rotation !== 0) setSegmentValue(use, segment, 'rotation', `segment_${index}_rotation`, _rotation);
  }
  // Settings that depend on another are left out while that one makes them idle: smoothness for a
  // linear bridge, removeInnerFaces without a group. With linear on and addAsGroup off, both are
  // dropped.
  const idle = [...(values.linear ? ['smoothness'] : []), ...(values.addAsGroup ? [] : ['removeInnerFaces'])];
  use.set(omit(values, ...idle), defaults, { labels });
  use.finalize();
}
