/*
 * Turns the vertices, edges, splines and arcs of a sketch into line segments and keeps the two in
 * step. Elements name vertices by their place in the lists held here, and remember which slots of
 * the inherited buffers show them. drawGeometry assigns those slots, so it has to run before the
 * update methods, which write moved points into them. computeVertexRings derives the way back from
 * vertices to elements and has to follow a change of connections. Both importers fill the lists
 * first and then make these two calls.
 */
import { Box3, type BufferGeometry, type Color, type Matrix4, type Shape, type Vector2, Vector3 } from 'three';
import { ProfileAnimationData } from '../../animation/animationData';
import { THREEkv } from '../../base/namespace';
import { roundFloat } from '../../base/numbers';
import { PairTable } from '../../base/pairTable';
import { runAtOnce, type Steps } from '../../base/slices';
import { PointTable } from '../../base/weld';
import type {
  AnimationRecord,
  DrawingMode,
  Geometry,
  Ids,
  ProfileArc,
  ProfileGeometry as ProfileGeometryContract,
  ProfileSpline,
} from '../contracts';
import { Group } from '../group';
import { updateArcPointsFrom3Vertices } from './arcPoints';
import { LineBuffers, writeSegment } from './lineBuffers';
import { resampleSpline, sampleSpline, snapToVertices } from './profileCurves';
import { ProfileEdge, ProfileVertex } from './profileElements';

declare module '../../base/namespace' {
  interface KernelMembers {
    ProfileGeometry: typeof ProfileGeometry;
    BufferProfileGeometry: typeof BufferProfileGeometry;
  }
}

const SHAPE_DIVISIONS = 12;
const UP = new Vector3(0, 1, 0);
/**
 * Scratch vector shared by the methods below; its value lasts until the next use, so it must not
 * be stored or returned.
 */
const direction = new Vector3();

type Curve = ProfileSpline | ProfileArc;

/** Segments that a curve leaves over lie on its end, where they neither show nor stretch the bounds. */
function writeCurve(positions: Float32Array, points: readonly Vector3[], firstSlot: number, reserved: number): void {
  // With 2 points and 15 reserved slots, last is 1: segment 0 joins both points, and segments 1 to
  // 14 run from point 1 to itself.
  const last = points.length - 1;
  for (let index = 0; index < reserved; index++) {
    writeSegment(positions, firstSlot + index, points[Math.min(index, last)], points[Math.min(index + 1, last)]);
  }
}

/** The editable wire geometry of a sketch: lists of elements, and the line segments drawn from them. */
export class ProfileGeometry extends LineBuffers implements ProfileGeometryContract {
  /**
   * Cloned because the colour is changed in place, which would otherwise alter the default for
   * everyone.
   */
  _color: Color = THREEkv.DEFAULT_PROFILE_COLOR.clone();
  _groupIndex = 0;
  _groupObject = new Group();
  _hasOnlyClosedPath = true;
  /**
   * The place in this list is the number that edges and curves use, so removing or moving an entry
   * means renumbering them.
   */
  _vertices: ProfileVertex[] = [];
  _edges: ProfileEdge[] = [];
  _splines: ProfileSpline[] = [];
  _arcs: ProfileArc[] = [];
  _worldBoundingBox = new Box3();
  /**
   * Tied to this geometry, which is why both clone methods ask it for a counterpart made for the
   * clone.
   */
  _animationData = new ProfileAnimationData(this);
  __processingDepth = 0;
  _isMesh = false;
  upscale = 1e6;
  upscaleValue = 6;
  _prevPoint: Vector3 | null = null;
  _lastPoint: Vector3 | null = null;
  _lastSymmetricalPoint: Vector3 | null = null;
  _lastMode: DrawingMode | null = null;
  _averageVertexNormal = new Vector3();

  isMesh(): this is Geometry {
    return false;
  }

  getVertices(): ProfileVertex[] {
    return this._vertices;
  }
  getVertexAmount(): number {
    return this._vertices.length;
  }
  /**
   * Swaps the list and nothing more; the buffers show the new vertices after drawGeometry or, if
   * the elements stay the same, updateRenderingBuffers.
   */
  setVertices(vertices: ProfileVertex[]): void {
    this._vertices = vertices;
  }
  getEdges(): ProfileEdge[] {
    return this._edges;
  }
  getEdgeAmount(): number {
    return this._edges.length;
  }
  /**
   * New edges carry the slot -1 until drawGeometry has run, so updateRenderingBuffers must not be
   * called before it.
   */
  setEdges(edges: ProfileEdge[]): void {
    this._edges = edges;
  }
  getSplines(): ProfileSpline[] {
    return this._splines;
  }
  getSplineAmount(): number {
    return this._splines.length;
  }
  setSplines(splines: ProfileSpline[]): void {
    this._splines = splines;
  }
  getArcs(): ProfileArc[] {
    return this._arcs;
  }
  getArcAmount(): number {
    return this._arcs.length;
  }
  setArcs(arcs: ProfileArc[]): void {
    this._arcs = arcs;
  }

  /** The live colour, which callers change in place. */
  getColor(): Color {
    return this._color;
  }
  /**
   * Keeps the given object and leaves drawn segments as they are; computeVertexColors copies a
   * colour and repaints.
   */
  setColor(color: Color): void {
    this._color = color;
  }
  getAverageVertexNormal(): Vector3 {
    return this._averageVertexNormal;
  }
  setAverageVertexNormal(normal: Vector3): void {
    this._averageVertexNormal = normal;
  }
  hasOnlyClosedPaths(): boolean {
    return this._hasOnlyClosedPath;
  }

  /** Draws everything anew; each element learns which segments are its own. */
  drawGeometry(): void {
    // Curves are sampled before anything is written, since their segments decide the size of the
    // buffers. A spline reserves what it needs, an arc its full smoothness even when its vertices
    // fall together.
    const curves: [Curve, Vector3[], reserved: number][] = [
      ...this._splines.map((spline): [Curve, Vector3[], number] => {
        const points = sampleSpline(spline, this._vertices);
        return [spline, points, Math.max(points.length - 1, 0)];
      }),
      ...this._arcs.map((arc): [Curve, Vector3[], number] => [arc, this.#drawArc(arc), arc.smoothness]),
    ];
    // Four edges, a spline of 12 segments and an arc of 15 make 31 segments, hence 186 position
    // numbers and 62 state bytes.
    const segments = curves.reduce((count, [, , reserved]) => count + reserved, this._edges.length);
    const positions = new Float32Array(segments * 6);
    const states = new Uint8Array(segments * 2);

    // Edges take the first slots, so the slot of an edge equals its place in the list.
    for (const [slot, edge] of this._edges.entries()) {
      edge._bufferIndex = slot;
      writeSegment(positions, slot, this._vertices[edge.a], this._vertices[edge.b]);
      if (edge._selected) states.fill(1, slot * 2, slot * 2 + 2);
    }
    let slot = this._edges.length;
    for (const [curve, points, reserved] of curves) {
      // Spare slots are not listed as the curve's own, so its selection mark ends with its last
      // real segment.
      const drawn = Math.max(Math.min(points.length - 1, reserved), 0);
      curve._bufferIndexes = Array.from({ length: drawn }, (_, index) => slot + index);
      writeCurve(positions, points, slot, reserved);
      if (curve._selected) states.fill(1, slot * 2, (slot + drawn) * 2);
      // Moves on by the reserved slots, not the drawn ones; #endOfArc relies on the next arc
      // starting right behind them.
      slot += reserved;
    }
    this.fillBuffers(positions, new Float32Array(segments * 6), states);
    // Painting follows fillBuffers because it writes into the colour buffer that has just been put
    // in place.
    this.#paintSegments();
  }

  /** Follows moved vertices; the number of segments stays. */
  updateRenderingBuffers(..._ignored: unknown[]): void {
    const positions = this.getPositions();
    for (const { _bufferIndex, a, b } of this._edges) {
      writeSegment(positions, _bufferIndex, this._vertices[a], this._vertices[b]);
    }
    this.updateSplineRendering();
    this.updateArcRendering();
    // The positions were overwritten in place, which three.js notices through this flag alone.
    this.getInstanceStart().needsUpdate = true;
    this.computeLineDistances();
  }

  /**
   * Writes positions and leaves the upload flag and line distances to the caller, as
   * updateRenderingBuffers shows. Without ids it covers all splines.
   */
  updateSplineRendering(splineIds?: Ids | null): void {
    const positions = this.getPositions();
    for (const spline of this.#pick(this._splines, splineIds)) {
      const slots = spline._bufferIndexes;
      // Sampled to fit the existing slots: n segments need n + 1 points, or the last one would
      // have no end.
      const points = resampleSpline(spline, this._vertices, slots.length);
      for (const [index, slot] of slots.entries()) writeSegment(positions, slot, points[index], points[index + 1]);
    }
  }

  /**
   * Unlike a spline, an arc can change its number of segments, for instance from 1 to 15 when
   * vertices that fell together move apart. One such arc is enough to have the whole sketch drawn
   * anew, since later slots may shift.
   */
  updateArcRendering(arcIds?: Ids | null): void {
    let hasChangedLength = false;
    for (const arc of this.#pick(this._arcs, arcIds)) {
      const points = this.#drawArc(arc);
      const [first] = arc._bufferIndexes;
      if (points.length - 1 !== arc._bufferIndexes.length) hasChangedLength = true;
      else writeCurve(this.getPositions(), points, first, this.#endOfArc(arc) - first);
    }
    if (!hasChangedLength) return;
    this.drawGeometry();
    this.computeVertexRings();
  }

  /** Tells every vertex its elements and its direction, and whether all paths are closed. */
  computeVertexRings(): void {
    // Emptied first, so that repeated calls do not pile up the same ids.
    for (const vertex of this._vertices) {
      vertex.edgeIds = [];
      vertex.splineIds = [];
      vertex.arcIds = [];
    }
    // Walking backwards puts the highest id first in each vertex's list; an order of [3, 0] at the
    // first corner of a square comes from here.
    for (let id = this._edges.length - 1; id >= 0; id--) {
      this._vertices[this._edges[id].a].edgeIds.push(id);
      this._vertices[this._edges[id].b].edgeIds.push(id);
    }
    for (let id = this._splines.length - 1; id >= 0; id--) {
      // A closed spline names its first vertex twice and so enters its id there twice, which the
      // check for closed paths below counts as two connections.
      for (const vertex of this._splines[id].vertexIds) this._vertices[vertex].splineIds.push(id);
    }
    for (let id = this._arcs.length - 1; id >= 0; id--) {
      for (const vertex of this._arcs[id].vertexIds) this._vertices[vertex].arcIds.push(id);
    }
    // A vertex with exactly one connection is a loose end. One without any does not open a path,
    // and a sketch without vertices counts as closed.
    this._hasOnlyClosedPath = this._vertices.every(
      ({ edgeIds, splineIds, arcIds }) => edgeIds.length + splineIds.length + arcIds.length !== 1,
    );
    // Has to come last, as it reads the edge ids collected above.
    this.#computeDirections();
  }

  computeVertexColors(color: Color): void {
    // Copied into the existing object, so whoever holds it from getColor sees the new colour.
    this._color.copy(color);
    this.#paintSegments();
  }

  applyMatrixTopology(matrix: Matrix4): void {
    const move = (point: Vector3) => {
      point.applyMatrix4(matrix);
      // Rounding after each move keeps small errors from adding up over many of them.
      point.set(this.#round(point.x), this.#round(point.y), this.#round(point.z));
    };
    for (const vertex of this._vertices) move(vertex);
    // These must be vectors of their own; one shared with a vertex would be moved twice.
    for (const arc of this._arcs) for (const point of [arc._center, arc._v0, arc._v1, arc._v2]) move(point);
    this.updateRenderingBuffers();
  }

  computeWorldBoundingBox(matrix: Matrix4): void {
    this._worldBoundingBox.makeEmpty();
    for (const vertex of this._vertices)
      this._worldBoundingBox.expandByPoint(direction.copy(vertex).applyMatrix4(matrix));
    // Segments count as well as vertices, because a curve can bulge beyond the vertices it runs
    // through.
    const positions = this.getPositions();
    for (let at = 0; at < positions.length; at += 3) {
      this._worldBoundingBox.expandByPoint(direction.fromArray(positions, at).applyMatrix4(matrix));
    }
  }

  /** Takes the lines of a plain geometry; points that agree after rounding become one vertex. */
  convertFromBufferGeometry(lines: BufferGeometry): void {
    const positions = lines.getAttribute('position');
    const index = lines.getIndex();
    const points = new PointTable(positions.count);
    this._vertices = [];
    // Returns the number of the vertex for a corner, adding it if it is new, or -1 if a coordinate
    // is not finite.
    const weld = (corner: number): number => {
      const point = new ProfileVertex(positions.getX(corner), positions.getY(corner), positions.getZ(corner));
      // A single NaN or infinite coordinate spoils the sum, so one test covers all three.
      if (!Number.isFinite(point.x + point.y + point.z)) return -1;
      const [x, y, z] = point.toArray().map((value) => Math.round(value * this.upscale));
      const id = points.add(x, y, z);
      // The table hands out the next free number for a new point, which equals the length of the
      // list as long as both grow together; the list was emptied above for that reason.
      if (id === this._vertices.length) this.#addVertex(point);
      return id;
    };
    const welded = Array.from({ length: positions.count }, (_, corner) => weld(corner));
    this._edges = [];
    // Corners are taken in pairs, through the index if there is one; an odd corner at the end is
    // ignored.
    for (let at = 0; at + 1 < (index?.count ?? welded.length); at += 2) {
      const [a, b] = index ? [welded[index.getX(at)], welded[index.getX(at + 1)]] : [welded[at], welded[at + 1]];
      // Drops lines whose ends became one vertex and those with an end that is not finite.
      if (a !== b && a >= 0 && b >= 0) this.#addEdge(a, b);
    }
    this.drawGeometry();
    this.computeVertexRings();
  }

  /** Lays flat shapes with their holes into the horizontal plane. */
  extractShapes(shapes: readonly Pick<Shape, 'extractPoints'>[]): void {
    runAtOnce(this.extractShapesInSteps(shapes));
  }

  /**
   * Pauses before each shape and before the two closing steps, so that a caller can spread the
   * work. The new edges have no segments until it has run to its end.
   */
  *extractShapesInSteps(shapes: readonly Pick<Shape, 'extractPoints'>[]): Steps {
    // Starts empty, so the geometry must have no vertices yet; otherwise the numbers would not
    // match places in the list.
    const points = new PointTable();
    const pairs = new PairTable();
    const weld = ({ x, y }: Vector2): number => {
      // Points are matched on a grid of 0.01: an x of 4.001 and one of 4.004 both give 400. The
      // vertex keeps the unrounded values of the first, and the shape's y becomes z.
      const id = points.add(Math.round(100 * x), 0, Math.round(100 * y));
      if (id === this._vertices.length) this.#addVertex(new ProfileVertex(x, 0, y));
      return id;
    };
    for (const shape of shapes) {
      yield;
      const { shape: outline, holes } = shape.extractPoints(SHAPE_DIVISIONS);
      for (const path of [outline, ...holes]) {
        const ids = path.map(weld);
        // Joins neighbours along the path; it closes when its last point welds with its first.
        for (let at = 1; at < ids.length; at++) {
          // Leaves out edges without length and pairs that an earlier path has already laid.
          if (ids[at - 1] === ids[at] || pairs.find(ids[at - 1], ids[at]) >= 0) continue;
          pairs.add(ids[at - 1], ids[at]);
          this.#addEdge(ids[at - 1], ids[at]);
        }
      }
    }
    yield;
    this.drawGeometry();
    yield;
    this.computeVertexRings();
  }

  /** A copy that shares nothing with this geometry. */
  topologyClone(): ProfileGeometry {
    const cloned = new ProfileGeometry();
    this.#copyStateTo(cloned);
    cloned._groupObject = this._groupObject.clone();
    cloned._vertices = this._vertices.map((vertex) => vertex.clone());
    cloned._edges = this._edges.map((edge) => edge.clone());
    cloned._splines = this._splines.map((spline) => spline.clone());
    cloned._arcs = this._arcs.map((arc) => arc.clone());
    cloned._animationData = this._animationData.clone(cloned);
    // One state byte per segment end, all zero: the copy is drawn unmarked until its next
    // drawGeometry, even where its elements are selected.
    cloned.copyBuffersFrom(this, new Uint8Array(this.getPositions().length / 3));
    return cloned;
  }

  /** Takes the place of this geometry on the screen: new buffers around the same elements. */
  quickClone(): ProfileGeometry {
    const cloned = new ProfileGeometry();
    this.#copyStateTo(cloned);
    cloned._groupObject = this._groupObject;
    // The lists themselves are shared, so moving a vertex through one geometry moves it for both,
    // while each keeps its own buffers.
    cloned._vertices = this._vertices;
    cloned._edges = this._edges;
    cloned._splines = this._splines;
    cloned._arcs = this._arcs;
    cloned._animationData = this._animationData.share(cloned);
    // Sliced so that the marks look the same at first but can change separately.
    cloned.copyBuffersFrom(this, (this.getSelectionStates().array as Uint8Array).slice());
    return cloned;
  }

  /** The edges between the given vertices. */
  edgesFromVertices(vertexIds: Ids): number[] {
    const given = new Set(Array.from(vertexIds));
    // An empty array vanishes in flatMap, so an edge yields its id or nothing.
    return this._edges.flatMap(({ a, b }, id) => (given.has(a) && given.has(b) ? id : []));
  }
  splinesFromVertices(vertexIds: Ids): number[] {
    return this.#curvesBetween(this._splines, vertexIds);
  }
  arcsFromVertices(vertexIds: Ids): number[] {
    return this.#curvesBetween(this._arcs, vertexIds);
  }

  getAnimationData(): ProfileAnimationData {
    return this._animationData;
  }
  getRegisteredAnimations(): AnimationRecord[] {
    return this._animationData._animationsData;
  }
  hasAnimationsRecorded(): boolean {
    return this._animationData._animationsData.length > 0;
  }
  removeAnimations(): void {
    this._animationData.removeAnimations();
  }
  storeGeometryDataForAnimation(matrix: Matrix4, material?: unknown): void {
    this._animationData.storeBeforeGeometryData(matrix, material);
  }
  setStoredGeometryDataForAnimations(...values: Parameters<ProfileAnimationData['setStoredGeometryData']>): void {
    this._animationData.setStoredGeometryData(...values);
  }
  registerTransformationDataForAnimation(
    ...values: Parameters<ProfileAnimationData['registerTransformationData']>
  ): void {
    this._animationData.registerTransformationData(...values);
  }
  registerChangeColorDataForAnimation(...values: Parameters<ProfileAnimationData['registerChangeColorData']>): void {
    this._animationData.registerChangeColorData(...values);
  }
  registerMorphTargetDataForAnimation(...values: Parameters<ProfileAnimationData['registerMorphTarget']>): void {
    this._animationData.registerMorphTarget(...values);
  }

  #copyStateTo(cloned: ProfileGeometry): void {
    cloned._color.copy(this._color);
    cloned._groupIndex = this._groupIndex;
    cloned._hasOnlyClosedPath = this._hasOnlyClosedPath;
    cloned._averageVertexNormal.copy(this._averageVertexNormal);
    cloned._prevPoint = this._prevPoint;
    cloned._lastPoint = this._lastPoint;
    cloned._lastSymmetricalPoint = this._lastSymmetricalPoint;
    cloned._lastMode = this._lastMode;
  }

  #addVertex(vertex: ProfileVertex): void {
    // Taken before the push, so the id is the place that the vertex is about to get.
    vertex._ID = this._vertices.length;
    this._vertices.push(vertex);
  }

  #addEdge(a: number, b: number): void {
    const edge = new ProfileEdge(a, b);
    edge._ID = this._edges.length;
    this._edges.push(edge);
  }

  /**
   * Both the full drawing and the update get their points here, so they agree on how many segments
   * an arc needs.
   */
  #drawArc(arc: ProfileArc): Vector3[] {
    const points = [...updateArcPointsFrom3Vertices(arc, this._vertices)];
    snapToVertices(points, arc.vertexIds, this._vertices);
    return points;
  }

  /**
   * Arcs come last in the buffers, so the reserved slots of one end where the next begins, or at
   * the end of the buffers. With arcs starting at slots 4 and 19, the first ends before 19.
   */
  #endOfArc(arc: ProfileArc): number {
    const next = this._arcs[this._arcs.indexOf(arc) + 1];
    return next?._bufferIndexes[0] ?? this.getPositions().length / 6;
  }

  #paintSegments(): void {
    const colors = this.getColors();
    for (let at = 0; at < colors.length; at += 3) this._color.toArray(colors, at);
    if (colors.length > 0) this.getInstanceColorStart().needsUpdate = true;
  }

  /**
   * Adds up unit vectors that point from each neighbour to the vertex. A corner thus points
   * outwards, and a loose end points onwards along its edge.
   */
  #computeDirections(): void {
    const sum = new Vector3();
    for (const vertex of this._vertices) {
      vertex._normal.set(0, 0, 0);
      for (const id of vertex.edgeIds) {
        const { a, b } = this._edges[id];
        const neighbour = this._vertices[this._vertices[a] === vertex ? b : a];
        // Normalized first, so that a long edge weighs no more than a short one.
        vertex._normal.add(direction.subVectors(vertex, neighbour).normalize());
      }
      // Vertices without edges, such as those inside a curve, point up.
      if (vertex.edgeIds.length === 0) vertex._normal.copy(UP);
      // Along a straight run the directions cancel but for rounding.
      if (vertex._normal.lengthSq() < 1e-20) vertex._normal.set(0, 0, 0);
      // A zero vector stays zero when three.js normalizes it, so straight runs add nothing.
      sum.add(vertex._normal.normalize());
    }
    // Opposite corners should cancel; without rounding, a tiny remainder would be stretched to
    // full length and pass for a direction.
    sum.set(this.#round(sum.x), this.#round(sum.y), this.#round(sum.z));
    this.setAverageVertexNormal(sum.normalize());
  }

  #round(value: number): number {
    return roundFloat(value, this.upscale, this.upscaleValue);
  }

  /**
   * No ids means all elements, but an empty list is truthy and picks none.
   */
  #pick<Element>(elements: Element[], ids?: Ids | null): Element[] {
    return ids ? Array.from(ids, (id) => elements[id]) : elements;
  }

  #curvesBetween(curves: readonly Curve[], vertexIds: Ids): number[] {
    const given = new Set(Array.from(vertexIds));
    // A curve is found only when all its vertices are given; one end alone is not enough.
    return curves.flatMap((curve, id) => (curve.vertexIds.every((vertex) => given.has(vertex)) ? id : []));
  }
}

/** Lines that their owner fills directly, without elements behind them. */
export class BufferProfileGeometry extends ProfileGeometry {
  /**
   * Copies the buffers alone; the element lists, colour and animation data of the copy are new.
   */
  override quickClone(): BufferProfileGeometry {
    const cloned = new BufferProfileGeometry();
    cloned.copyBuffersFrom(this, (this.getSelectionStates().array as Uint8Array).slice());
    return cloned;
  }
}

Object.assign(THREEkv, { ProfileGeometry, BufferProfileGeometry });
