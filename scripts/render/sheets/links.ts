import { MathUtils } from 'three';
import { BaseView } from './baseView';
import { DetailView1, DetailView2 } from './detailViews';
import { DimensionView } from './dimensionViews';
import { type SectionView1, SectionView2 } from './sectionViews';
import type { SheetObject } from './sheetObject';

type Box = readonly [left: number, top: number, right: number, bottom: number];

/** What rounding may part still touches, in millimetres. */
const TOUCH = 1e-9;

/** Around the object as it is turned: a turned dimension must take the scale of the view that it is seen on. */
function boxOf(object: SheetObject): Box {
  const { width, height } = object.getSheetSize();
  const shift = object instanceof DetailView1 ? object.mm_radius : 0;
  const [left, top] = [object.mm_x - shift, object.mm_y - shift];
  const turn = MathUtils.degToRad(object.rotation());
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  const across = [0, width * cos, -height * sin, width * cos - height * sin];
  const down = [0, width * sin, height * cos, width * sin + height * cos];
  return [left + Math.min(...across), top + Math.min(...down), left + Math.max(...across), top + Math.max(...down)];
}

/** The lesser side of what two boxes have in common; below zero when they lie apart. */
const overlapOf = (a: Box, b: Box): number => Math.min(a[2] - b[0], b[2] - a[0], a[3] - b[1], b[3] - a[1]);

const overlaps = (one: SheetObject, other: SheetObject) => overlapOf(boxOf(one), boxOf(other)) > 0;

function isCutBy(view: BaseView, marker: SectionView1): boolean {
  const [[x1, y1], [x2, y2]] = marker.getCuttingLine();
  return overlapOf(boxOf(view), [Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)]) >= -TOUCH;
}

/** Finds the view that each marker and dimension lies on. Markers come first: a section view has its size from one. */
export function resolveLinks(objects: readonly SheetObject[]): void {
  const bases = objects.filter((object) => object instanceof BaseView);
  const details = objects.filter((object) => object instanceof DetailView2);
  const sections = objects.filter((object) => object instanceof SectionView2);
  const views = [...bases, ...details, ...sections];
  for (const view of views) view._children = [];
  for (const { detail1: marker } of details) {
    marker.view = bases.find((view) => overlaps(view, marker));
    marker.view?._children.push(marker);
  }
  for (const { section1: marker } of sections) {
    marker.view = bases.find((view) => isCutBy(view, marker));
    marker.view?._children.push(marker);
  }
  for (const dimension of objects.filter((object) => object instanceof DimensionView)) {
    const below = views.filter((view) => overlaps(view, dimension));
    for (const view of below) view._children.push(dimension);
    dimension._parent = below.at(-1);
  }
}
