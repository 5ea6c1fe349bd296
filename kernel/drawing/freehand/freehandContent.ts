/*
 * Keeps a drawing as a list of sheets, one for each distinct plane, with filled regions in the
 * plane's own coordinates and lines in those of the scene. Methods that write find or make the
 * sheet, alter it and name the touched lists to #changed, which drops their packed copies and
 * queues a redraw. pack collects the lists for a snapshot and reuses unchanged ones; unpack puts
 * sheets made from such lists in place of the present ones. With a mirror set, regions are written
 * twice, the second time on the mirrored plane.
 */
import { Vector3 } from 'three';
import type { ProfileArc, ProfileVertex } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { ProfileEdge, ProfileSpline, ProfileVertex as Vertex } from '../../geometry/sketch/profileElements';
import { joins } from '../../profile/edgePaths';
import { intersectPaths, mergePaths, simplifyPaths, subtractPaths } from '../../profile/outlines/clip';
import { type PathSet, pathArea, toPathPoint } from '../../profile/outlines/paths';
import { placePathPoint } from '../../profile/planes/planeUtils';
import { append } from '../../profile/profileBuilder';
import type { DrawingTarget, StrokePlace } from '../contracts';
import { DrawingTools } from '../drawingTools';
import { isSameArea } from '../stroke';
import type { Mirror } from '../symmetry';
import { finishPaths } from './regions';
import { listLineSegments, listOutlineSegments, makeSegments, showSegments } from './sheetDisplay';
import { isSamePlane, type Lines, makeSheet, type Sheet, SplineSamples } from './sheets';
import { LISTS, type SheetLists, unpackSheets } from './snapshot';

/**
 * Scratch vector that placePathPoint writes into: a result must be read or copied before the next
 * call overwrites it.
 */
const place = new Vector3();

/** Holes run the other way. */
const areaOf = (paths: PathSet) => paths.reduce((sum, path) => sum + pathArea(path), 0);

/**
 * The arrays are new but the points are shared: replacing a point in the copy leaves the source
 * whole, writing into one shows in both.
 */
const copyPaths = (paths: PathSet): PathSet => paths.map((path) => [...path]);

/**
 * Compares exactly, without a tolerance. Planes that differ by mere rounding take the longer way
 * through the scene, which costs time but moves nothing.
 */
function isSameFrame(one: IntersectionPlane, other: IntersectionPlane): boolean {
  return one._center.equals(other._center) && one._dx.equals(other._dx) && one._dy.equals(other._dy);
}

/** The same places in the scene, in the coordinates of another plane. */
function carryPaths(paths: PathSet, from: IntersectionPlane, to: IntersectionPlane): PathSet {
  // In the same frame the numbers hold as they are, so the round trip and its rounding are spared.
  // It is still a copy, which keeps the caller's arrays apart from those of the sheet.
  if (isSameFrame(from, to)) return copyPaths(paths);
  return paths.map((path) =>
    path.map((point) => {
      const { x, y } = to.projectPoint(placePathPoint(point, from, place));
      return toPathPoint(x, y);
    }),
  );
}

/** The content of a freehand drawing: on each plane filled regions and loose lines, and lines that erase. */
export class FreehandContent extends DrawingTools implements DrawingTarget {
  /** Set while symmetry is on. */
  mirror: Mirror | null = null;
  readonly _shape = makeSegments(this._pathColor);
  readonly _eraserShape = makeSegments(this._holeColor);
  readonly _lines = makeSegments(this._pathColor);
  readonly _eraserLines = makeSegments(this._holeColor);
  /** The curve being drawn and its mirror image; one of a single vertex is in no list yet. */
  _spline: ProfileSpline | null = null;
  _symmetricalSpline: ProfileSpline | null = null;
  /**
   * Sheets are appended or replaced all together, so the position of one serves as its number
   * until clear or unpack.
   */
  #sheets: Sheet[] = [];
  /**
   * Used both for display and for finishing. It has to forget when points are written into or the
   * sheets are replaced.
   */
  readonly #samples = new SplineSamples();
  /** Lists that are unchanged since they were last packed: neighbouring snapshots share them. */
  #packed: Partial<SheetLists> = {};
  /**
   * Also tells whether a redraw is queued: when it is empty, none is pending.
   */
  #stale = new Set<'outlines' | 'lines'>();

  constructor() {
    super();
    this.add(this._shape, this._eraserShape, this._lines, this._eraserLines);
  }

  get sheets(): readonly Sheet[] {
    return this.#sheets;
  }

  /**
   * A plane alone does not count, since addDrawingPlane may have made a sheet that still holds
   * nothing.
   */
  get isEmpty(): boolean {
    return !this.#sheets.some((_, index) => this.isDrawnOn(index));
  }

  /**
   * Edges and splines need no look, as they refer to vertices of the same lists. The index must
   * name an existing sheet, or the destructuring throws.
   */
  isDrawnOn(index: number): boolean {
    const { paths, drawn, erasing } = this.#sheets[index];
    return paths.length + drawn.vertices.length + erasing.vertices.length > 0;
  }

  /** Gives back what the view holds of it. */
  override dispose(): void {
    // three.js does not free buffers and materials when an object leaves the scene, so they are
    // given back by hand.
    for (const lines of [this._shape, this._eraserShape, this._lines, this._eraserLines]) {
      lines.geometry.dispose();
      lines.material.dispose();
    }
  }

  /**
   * Empties the sheets but leaves the four line objects attached, whereas the clear of a three.js
   * object would detach its children.
   */
  override clear(): this {
    this.#replaceSheets([]);
    return this;
  }

  // Planes

  addDrawingPlane(plane: IntersectionPlane): number {
    // Looked up first, so that one plane does not get two sheets. push returns the new length,
    // hence the 1 taken off: the third sheet gets number 2.
    const known = this.getDrawingPlaneIndex(plane);
    if (known >= 0) return known;
    // Every packed list is made from the whole array of sheets, so a new sheet outdates them all.
    // No redraw is needed, as an empty sheet shows nothing.
    this.#packed = {};
    return this.#sheets.push(makeSheet(plane)) - 1;
  }

  /** -1 when nothing was drawn on it. */
  getDrawingPlaneIndex(plane: IntersectionPlane | undefined): number {
    return plane ? this.#sheets.findIndex((sheet) => isSamePlane(sheet.plane, plane)) : -1;
  }

  /**
   * Prefers the stored plane, because the paths of the sheet are written in its axes. For an
   * unknown plane the index is -1, which reads as undefined, and the argument comes back.
   */
  getDrawingPlane(plane: IntersectionPlane): IntersectionPlane {
    return this.#sheets[this.getDrawingPlaneIndex(plane)]?.plane ?? plane;
  }

  // Regions

  addShapes(outlines: PathSet, { plane, isErasing, thinned = outlines }: StrokePlace): boolean {
    // The thinned outlines are taken only if their summed signed area still counts as the same; a
    // stroke that thinning has deformed keeps its full outlines.
    const paths = isSameArea(areaOf(thinned), areaOf(outlines)) ? thinned : outlines;
    if (isErasing) this.subtractPaths(paths, plane);
    else this.mergePaths(paths, plane);
    return true;
  }

  mergePaths(paths: PathSet, plane: IntersectionPlane): void {
    // When both places are the same sheet, the second pass starts from the paths that the first
    // has just stored, so both unions add up.
    for (const { sheet, own } of this.#placesOf(paths, plane)) {
      // mergePaths writes into its first argument. Working on a copy leaves the old array whole
      // for whoever still holds it.
      const merged = copyPaths(sheet.paths);
      mergePaths(merged, own);
      sheet.paths = simplifyPaths(merged);
    }
    this.#changed('shapes');
  }

  /** True when there was nothing to cut: then the outlines stay as lines that erase when the drawing is finished. */
  subtractPaths(paths: PathSet, plane: IntersectionPlane): boolean {
    let hasMissed = false;
    // A stroke and its mirror image may cover the same ground: the second cut has then nothing left to meet.
    const places = this.#placesOf(paths, plane).map((one) => ({ ...one, before: one.sheet.paths }));
    for (const { sheet, own, before } of places) {
      // Copied because intersectPaths alters it, while own is needed afterwards, either as the
      // cutter or as outlines to keep.
      const overlap = copyPaths(own);
      intersectPaths(overlap, before);
      if (simplifyPaths(overlap).length === 0) {
        this.#addOutlinesAsLines(own, sheet);
        hasMissed = true;
      } else {
        // Cuts from the present paths, not from before, so the mirrored cut adds to the first. If
        // a region of area 100 loses 20 to a stroke lying on its own mirror image, the second cut
        // leaves it at 80 and no miss is reported.
        const left = copyPaths(sheet.paths);
        subtractPaths(left, own);
        sheet.paths = simplifyPaths(left);
      }
    }
    this.#changed('shapes', 'eraserVertices', 'eraserEdges');
    return hasMissed;
  }

  /** The finished regions of each plane, with those that its lines enclose; the content stays as it is. */
  handlePrimitives(): PathSet[] {
    // The result has one entry for each sheet, in the same order, and createGeometries pairs the
    // two by index.
    return this.#sheets.map((sheet) => finishPaths(sheet, this.#samples));
  }

  // Lines, whose points are in the scene

  toScene(point: Vector3): Vector3 {
    // Returns the argument itself, not a copy: writing into the result changes the caller's point.
    return point;
  }

  toLocal(point: Vector3): Vector3 {
    return point;
  }

  /** The nearest stored vertex, else the nearest corner of an outline. */
  checkForCloseVertex(point: Vector3, tolerance: number, { plane, isErasing }: StrokePlace) {
    const sheet = this.#sheets[this.getDrawingPlaneIndex(plane)];
    if (!sheet) return undefined;
    let nearest = tolerance;
    let vertex: ProfileVertex | undefined;
    for (const stored of this.#linesOf(sheet, isErasing).vertices) {
      const distance = stored.distanceTo(point);
      // The tolerance itself still counts, and of equally near vertices the later wins: with
      // tolerance 2 and distances 1.5, 2.5 and 1.5 the third is taken.
      if (distance > nearest) continue;
      nearest = distance;
      vertex = stored;
    }
    // A vertex within the tolerance wins even over a nearer corner. A corner comes back as a plain
    // vector without an id, so the caller can tell that it is not stored.
    return vertex ?? this.#findCorner(point, tolerance, sheet);
  }

  addVertex(point: Vector3, { plane, isErasing }: StrokePlace): ProfileVertex {
    const sheet = this.#sheets[this.addDrawingPlane(plane)];
    // Told before the vertex is stored, which does no harm: the redraw waits for a microtask and
    // finds the list complete.
    this.#changed('vertices', 'eraserVertices');
    return append(this.#linesOf(sheet, isErasing).vertices, new Vertex(point.x, point.y, point.z));
  }

  addEdge(firstId: number, secondId: number, { plane, isErasing }: StrokePlace): void {
    const { edges } = this.#linesOf(this.#sheets[this.addDrawingPlane(plane)], isErasing);
    const isJoined = edges.some((edge) => joins(edge, firstId, secondId));
    if (isJoined) return;
    append(edges, new ProfileEdge(firstId, secondId));
    this.#changed('edges', 'eraserEdges');
  }

  /** The flat outline of a sketch that was dropped into the drawing. */
  addDnDVerticesAndEdges(
    points: readonly Vector3[],
    pairs: readonly (readonly [number, number])[],
    to: StrokePlace,
  ): void {
    // The pairs count within points, the edges within the list. If it already holds 5 vertices,
    // points 0 and 1 get the ids 5 and 6, and the pair [0, 1] becomes the edge from 5 to 6.
    const vertices = points.map((point) => this.addVertex(point, to));
    const { edges } = this.#linesOf(this.#sheets[this.addDrawingPlane(to.plane)], to.isErasing);
    for (const [a, b] of pairs) append(edges, new ProfileEdge(vertices[a]._ID, vertices[b]._ID));
    this.#changed('edges', 'eraserEdges');
  }

  addSpline(smoothness: number): void {
    this._spline = Object.assign(new ProfileSpline(), { smoothness });
  }

  addSymmetricalSpline(smoothness: number): void {
    this._symmetricalSpline = Object.assign(new ProfileSpline(), { smoothness });
  }

  addSplineVertex(vertex: ProfileVertex, to: StrokePlace): void {
    if (this._spline) this.#extendSpline(this._spline, vertex, to);
  }

  addSymmetricalSplineVertex(vertex: ProfileVertex, to: StrokePlace): void {
    if (this._symmetricalSpline) this.#extendSpline(this._symmetricalSpline, vertex, to);
  }

  getSplinePoints(): Vector3[] {
    // A curve with fewer than two vertices is in no list and gives no points. Otherwise the stored
    // vertices themselves are returned, not copies.
    const owner = this.#linesWithSpline(this._spline);
    return owner ? owner.splines[this._spline?._ID ?? 0].vertexIds.map((id) => owner.vertices[id]) : [];
  }

  updateSplineSmoothness(smoothness: number): void {
    for (const spline of [this._spline, this._symmetricalSpline]) if (spline) spline.smoothness = smoothness;
    this.#changed('splines', 'eraserSplines');
  }

  /** No way of drawing flat shapes makes arcs. */
  addArc(_arc: ProfileArc): void {
    throw new Error('A freehand drawing holds no arcs.');
  }

  resetPrevPointsData(): void {
    // Only lets go of the curves being drawn; those that are already in a list stay there.
    this._spline = this._symmetricalSpline = null;
  }

  // Moving points

  /** Corners of outlines or vertices were written into. */
  pointsMoved(): void {
    // The points were changed in place, so nothing but this call tells the samples and the packed
    // lists that they are out of date.
    this.#samples.forget();
    this.#changed('shapes', 'vertices', 'eraserVertices');
  }

  // Snapshots

  pack(): SheetLists {
    const pack = <Name extends keyof SheetLists>(name: Name): SheetLists[Name] => {
      // Several snapshots may hold the same list, so whoever receives one must not write into it.
      const list: SheetLists[Name] = this.#packed[name] ?? LISTS[name](this.#sheets);
      this.#packed[name] = list;
      return list;
    };
    return {
      planes: pack('planes'),
      shapes: pack('shapes'),
      vertices: pack('vertices'),
      eraserVertices: pack('eraserVertices'),
      edges: pack('edges'),
      eraserEdges: pack('eraserEdges'),
      splines: pack('splines'),
      eraserSplines: pack('eraserSplines'),
    };
  }

  unpack(lists: SheetLists): void {
    // Has to come first: it empties #packed through #changed, and lists put there earlier would be
    // lost.
    this.#replaceSheets(unpackSheets(lists));
    for (const name of Object.keys(LISTS) as (keyof SheetLists)[]) Object.assign(this.#packed, { [name]: lists[name] });
  }

  /** Draws what has changed; it happens by itself before the next picture. */
  redraw(): void {
    if (this.#stale.has('outlines')) {
      const [outer, holes] = listOutlineSegments(this.#sheets);
      showSegments(this._shape, outer);
      showSegments(this._eraserShape, holes);
    }
    if (this.#stale.has('lines')) {
      const list = (kind: 'drawn' | 'erasing') => this.#sheets.map((sheet) => sheet[kind]);
      showSegments(this._lines, listLineSegments(list('drawn'), this.#samples));
      showSegments(this._eraserLines, listLineSegments(list('erasing'), this.#samples));
    }
    // From here on the next change queues a new redraw. After a direct call, one that was already
    // queued finds nothing stale and does no work.
    this.#stale.clear();
  }

  /** Outlines that will be filled are of no weight. */
  updateEraserShapeOpacity(fillsHoles: boolean): void {
    this._eraserShape.material.opacity = fillsHoles ? 0.3 : 1;
  }

  #linesOf({ drawn, erasing }: Sheet, isErasing = false): Lines {
    return isErasing ? erasing : drawn;
  }

  /** The plane that the outlines lie on, and the one of their mirror images, each with them in its coordinates. */
  #placesOf(paths: PathSet, plane: IntersectionPlane): { sheet: Sheet; own: PathSet }[] {
    // The same numbers read in the mirrored frame give the mirror image. That is why carryPaths
    // below starts from frame, and then translates into the axes of the stored plane.
    const frames = this.mirror ? [plane, this.mirror.getSymmetricalPlane(plane)] : [plane];
    return frames.map((frame) => {
      const sheet = this.#sheets[this.addDrawingPlane(frame)];
      return { sheet, own: carryPaths(paths, frame, sheet.plane) };
    });
  }

  #addOutlinesAsLines(paths: PathSet, { plane, erasing: { vertices, edges } }: Sheet): void {
    for (const path of paths) {
      const ids = path.map((point) => {
        const { x, y, z } = placePathPoint(point, plane, place);
        return append(vertices, new Vertex(x, y, z))._ID;
      });
      // The remainder closes the loop: ids 7, 8, 9 give the edges 7-8, 8-9 and 9-7. A path of a
      // single point gets its vertex but no edge, which would join it to itself.
      for (const [at, id] of ids.entries())
        if (ids.length > 1) append(edges, new ProfileEdge(id, ids[(at + 1) % ids.length]));
    }
  }

  #findCorner(point: Vector3, tolerance: number, { paths, plane }: Sheet): Vector3 | undefined {
    let nearest = tolerance;
    let found: Vector3 | undefined;
    for (const path of paths) {
      for (const corner of path) {
        const distance = placePathPoint(corner, plane, place).distanceTo(point);
        if (distance > nearest) continue;
        nearest = distance;
        // Copied out, since place is overwritten by the next corner.
        found = (found ?? new Vector3()).copy(place);
      }
    }
    return found;
  }

  #linesWithSpline(spline: ProfileSpline | null): Lines | undefined {
    if (!spline || spline._ID < 0) return undefined;
    // Ids count within one list, so several lists may have a spline 0; comparing the object itself
    // finds the right one.
    return this.#sheets
      .flatMap(({ drawn, erasing }) => [drawn, erasing])
      .find(({ splines }) => splines[spline._ID] === spline);
  }

  #extendSpline(spline: ProfileSpline, vertex: ProfileVertex, { plane, isErasing }: StrokePlace): void {
    // The id is valid in one list of vertices only, so all vertices of a curve must come from the
    // same plane and the same kind of line.
    spline.vertexIds.push(vertex._ID);
    const { splines } = this.#linesOf(this.#sheets[this.addDrawingPlane(plane)], isErasing);
    // Exactly 2, so that the curve is stored once; later vertices reach the list through the same
    // object.
    if (spline.vertexIds.length === 2) append(splines, spline);
    this.#changed('splines', 'eraserSplines');
  }

  #replaceSheets(sheets: readonly Sheet[]): void {
    this.#sheets = [...sheets];
    this.#samples.forget();
    this._spline = this._symmetricalSpline = null;
    this.#changed(...(Object.keys(LISTS) as (keyof SheetLists)[]));
  }

  #changed(...lists: (keyof SheetLists)[]): void {
    for (const list of lists) delete this.#packed[list];
    // Asked before the names are added below: the first change queues the redraw, and those that
    // follow before it runs join it.
    if (this.#stale.size === 0) queueMicrotask(() => this.redraw());
    if (lists.includes('shapes')) this.#stale.add('outlines');
    if (lists.some((list) => list !== 'shapes')) this.#stale.add('lines');
  }
}
