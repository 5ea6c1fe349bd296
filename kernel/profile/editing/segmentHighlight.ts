import { Color } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { Profile } from '../../geometry/contracts';
import '../utilities';

type Sketch = Pick<Profile, 'geometry'>;
type OneOrMany = number | readonly number[] | null | undefined;

/** The colours of both ends of some segments, to put them back. */
type SavedColoring = Float32Array;

const HIGHLIGHT_COLOR = 0xf9dd39;
const color = new Color();

const toList = (ids: OneOrMany): readonly number[] => (typeof ids === 'number' ? (ids < 0 ? [] : [ids]) : (ids ?? []));

/** Recolours drawn segments, and answers what a later call needs to restore them. */
export function changeSegmentsColor(
  { geometry }: Sketch,
  segments: readonly number[],
  coloring: number | Color | SavedColoring,
): SavedColoring {
  const colors = geometry.getColors();
  const saved = new Float32Array(segments.length * 6);
  // All are saved before one is painted: a segment may be listed twice.
  for (const [at, segment] of segments.entries()) saved.set(colors.subarray(segment * 6, segment * 6 + 6), at * 6);
  for (const [at, segment] of segments.entries()) {
    if (segment < 0 || segment * 6 >= colors.length) continue;
    if (coloring instanceof Float32Array) colors.set(coloring.subarray(at * 6, at * 6 + 6), segment * 6);
    else for (const end of [0, 3]) color.set(coloring).toArray(colors, segment * 6 + end);
  }
  geometry.getInstanceColorStart().needsUpdate = true;
  return saved;
}

/** Lights up elements of a sketch; the answer undoes that. Nothing when no element is named. */
export function highlightProfileEdge(
  sketch: Sketch,
  edgeIds?: OneOrMany,
  splineIds?: OneOrMany,
  arcIds?: OneOrMany,
  segmentIndexes?: OneOrMany,
): (() => void) | undefined {
  const { geometry } = sketch;
  const segments = [
    ...toList(edgeIds).map((id) => geometry.getEdges()[id]._bufferIndex),
    ...toList(splineIds).flatMap((id) => geometry.getSplines()[id]._bufferIndexes),
    ...toList(arcIds).flatMap((id) => geometry.getArcs()[id]._bufferIndexes),
    ...toList(segmentIndexes),
  ];
  if (segments.length === 0) return undefined;
  const saved = changeSegmentsColor(sketch, segments, HIGHLIGHT_COLOR);
  return () => {
    changeSegmentsColor(sketch, segments, saved);
  };
}

const functions = { changeSegmentsColor, highlightProfileEdge };

declare module '../utilities' {
  interface SnapUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.SnapUtils, functions);
