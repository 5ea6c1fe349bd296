/*
 * Shows a measurement as a line through given points, with a cube at each point, leader lines and
 * a text label. The constructor copies the points, chooses three of them as anchors and fixes the
 * label direction once; moveLabel then only scales that direction, so label and leaders stay in
 * one plane. Vertices and edges live in the geometry, and a change to them becomes visible through
 * a redraw that replaces the geometry object.
 */
import { type ColorRepresentation, Mesh, type Sprite, Vector2, Vector3 } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { THREEkv } from '../base/namespace';
import { makeLabel, TextTexture } from '../dimension/dimensionLabel';
import { type MeasureLines, makeMeasureLines, makePointCube } from '../dimension/measureMarks';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { ProfileEdge, ProfileVertex } from '../geometry/sketch/profileElements';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';

declare module '../base/namespace' {
  interface KernelMembers {
    Measurement: typeof Measurement;
  }
}

const LABEL_DISTANCE = 20;
const TICK = 10;
const UP = new Vector3(0, 1, 0);

/** The three points on which label and leader lines stand. */
interface Anchors {
  first: Vector3;
  /** Of an angle, its apex. */
  middle: Vector3;
  last: Vector3;
}

/** Away from the measured points, in their plane: sideways for an upright length, else upwards. */
function directionOfLabel({ first, middle, last }: Anchors, isLength: boolean): Vector3 {
  const along = new Vector3().subVectors(isLength ? last : first, isLength ? first : middle).normalize();
  // The reference point must not lie in line with first and last, or the three would span no
  // plane. A length within about 32 degrees of vertical (cosine above 0.85) therefore takes a
  // point to the side instead of one above.
  const reference =
    isLength && Math.abs(along.dot(UP)) > 0.85 ? new Vector3(LABEL_DISTANCE, 0, 0) : new Vector3(0, LABEL_DISTANCE, 0);
  const plane = new IntersectionPlane(false).setFromCoplanarPoints(last, first, reference.add(last));
  const { x, y } = plane.projectPoint(last.clone());
  const turned = new Vector3();
  // Swapping the plane coordinates to (-y, x) is a quarter turn: (30, 0) becomes (0, 30).
  plane.unprojectPoint(new Vector2(-y, x), turned);
  return turned.sub(first).normalize();
}

/** A measure line through points, with markers, leader lines and a label. */
export class Measurement extends LineSegments2 {
  /**
   * The declare keyword only narrows the inherited type; an ordinary field here could overwrite
   * the geometry that super has just set.
   */
  declare geometry: ProfileGeometry;
  declare material: LineMaterial;
  /** "length" has two ends; of any other measure the middle point is the apex. */
  readonly _type: string;
  readonly _name: string;
  readonly _tmpName: string;
  readonly _pointColor: ColorRepresentation;
  readonly _lineColor: ColorRepresentation;
  readonly _textColor: string;
  readonly _isVisible = true;
  readonly _isMeasurement = true;
  readonly _points: Vector3[];
  _spriteDelta = LABEL_DISTANCE;
  readonly _dirLabelsLine: Vector3;
  readonly _deltaLines: Vector3;
  _dynamicTexture: TextTexture | undefined = new TextTexture();
  _previewSprite: Sprite | undefined;
  readonly _labelLines: MeasureLines;
  readonly #anchors: Anchors;

  constructor(
    type: string,
    points: readonly Vector3[],
    name: string,
    pointColor: ColorRepresentation = 0xff4444,
    lineColor: ColorRepresentation = 0x000000,
    textColor = '#00ff00',
    width = 1,
    height = 1,
  ) {
    const material = new LineMaterial({ color: lineColor, transparent: true, depthTest: false, linewidth: 2 });
    material.resolution.set(width, height);
    super(new ProfileGeometry(), material);
    this.renderOrder = 0.6;
    this._type = type;
    this._name = name;
    this._tmpName = name;
    this._pointColor = pointColor;
    this._lineColor = lineColor;
    this._textColor = textColor;
    this._points = points.map((point) => point.clone());
    // Three points give index 1, the apex. Two points also give index 1, so middle and last are
    // then the same vector.
    const middle = this._points[Math.floor(points.length / 2)];
    this.#anchors = { first: this._points[0], middle, last: this._points[points.length - 1] };
    this._dirLabelsLine = directionOfLabel(this.#anchors, this.#isLength);
    this._deltaLines = this._dirLabelsLine.clone().multiplyScalar(-2);

    this._dynamicTexture?.draw(name, textColor);
    if (this._dynamicTexture) this._previewSprite = makeLabel(this._dynamicTexture);
    // The counts match the six or four end points that moveLabel writes by index.
    this._labelLines = makeMeasureLines(this.#isLength ? 6 : 4, lineColor);
    this.add(this._labelLines);
    if (this._previewSprite) this.add(this._previewSprite);
    // Needs the label lines to exist, since it writes straight into their position buffer.
    this.moveLabel(LABEL_DISTANCE);
    this.#addPoints();
  }

  get #isLength(): boolean {
    return this._type === 'length';
  }

  addVertex(point: Vector3): ProfileVertex {
    const vertices = this.geometry.getVertices();
    const vertex = new ProfileVertex(point.x, point.y, point.z);
    // The ID is the index in the vertex list, which is what addEdge expects for its ends. Nothing
    // is redrawn here.
    vertex._ID = vertices.length;
    vertices.push(vertex);
    return vertex;
  }

  /** The edge between the two, made when there is none. */
  addEdge(a: number, b: number, skipRedraw?: boolean): ProfileEdge {
    const edges = this.geometry.getEdges();
    // Direction does not matter: asking for 1, 0 returns an existing edge 0, 1.
    let edge = edges.find((other) => (other.a === a && other.b === b) || (other.a === b && other.b === a));
    if (!edge) {
      edge = new ProfileEdge(a, b);
      edge._ID = edges.length;
      edges.push(edge);
    }
    if (!skipRedraw) this.#redraw();
    return edge;
  }

  /** A negative distance puts the label on the other side. */
  moveLabel(distance = LABEL_DISTANCE): void {
    this._spriteDelta = distance;
    const away = this._dirLabelsLine.clone().multiplyScalar(distance);
    // The inset pulls the label 2 units back towards the points on either side: a distance of 20
    // puts it at 18, and -20 puts it at -18.
    const inset = this._deltaLines.clone().multiplyScalar(distance > 0 ? 1 : -1);
    const label = away.clone().add(inset);
    const { first, middle, last } = this.#anchors;
    const at = (point: Vector3, ...shifts: Vector3[]) => shifts.reduce((sum, shift) => sum.add(shift), point.clone());
    if (this.#isLength) {
      // Pairs of ends form segments: a leader from each measured point, then the line joining them
      // at label height. With first (0, 0, 0), last (100, 0, 0), direction (0, 1, 0) and distance
      // 20, the leaders reach y = 20, the joining line runs at y = 18 and the label sits at (50,
      // 18, 0).
      const ends = [first, at(first, away), last, at(last, away), at(first, label), at(last, label)];
      this.#placeLabel(at(first, last).multiplyScalar(0.5).add(label), ends);
      return;
    }
    // The lookup works by identity because middle is an element of _points itself.
    const before = this._points[Math.max(0, this._points.indexOf(middle) - 1)];
    const tick = new Vector3().subVectors(before, middle).setLength(TICK);
    // One leader rises from the apex, and a line two ticks long (20 units) runs from it, parallel
    // to the side towards the preceding point. The label is centred on that line, one tick along.
    const ends = [middle, at(middle, away), at(middle, label), at(middle, label, tick, tick)];
    this.#placeLabel(at(middle, label, tick), ends);
  }

  /** The measurement has no label afterwards. */
  removeMeasure(): void {
    if (!this._previewSprite) return;
    this.remove(this._previewSprite);
    this._previewSprite.geometry.dispose();
    this._previewSprite.material.dispose();
    // Disposing a three.js material does not free its texture, so the texture is released
    // separately. The leader lines stay, and moveLabel still moves them.
    this._dynamicTexture?.dispose();
    this._previewSprite = undefined;
    this._dynamicTexture = undefined;
  }

  refreshVisualization(): void {
    // Iterates over a copy because remove alters children, which would make the loop skip entries.
    for (const child of [...this.children]) {
      if (!(child instanceof Mesh) || !('isCube' in child) || !child.isCube) continue;
      this.remove(child);
      child.geometry.dispose();
      child.material.dispose();
    }
    for (const vertex of this.geometry.getVertices()) this.#addMarker(vertex);
    this.#redraw();
  }

  #addPoints(): void {
    for (const [index, point] of this._points.entries()) {
      this.addVertex(point);
      // Redrawing waits for the last edge: with three points, edge 0, 1 skips it and edge 1, 2
      // triggers it.
      if (index > 0) this.addEdge(index - 1, index, index < this._points.length - 1);
      this.#addMarker(point);
    }
  }

  #addMarker(point: Vector3): void {
    const marker = makePointCube(1.25, this._pointColor);
    marker.position.copy(point);
    this.add(marker);
  }

  #placeLabel(position: Vector3, ends: readonly Vector3[]): void {
    this._previewSprite?.position.copy(position);
    const positions = this._labelLines.geometry.getAttribute('position');
    for (const [index, end] of ends.entries()) positions.setXYZ(index, end.x, end.y, end.z);
    positions.needsUpdate = true;
    this._labelLines.geometry.computeBoundingSphere();
  }

  #redraw(): void {
    const drawn = this.geometry;
    // A geometry reference taken before a redraw points to a disposed object afterwards, so read
    // this.geometry again after addEdge or refreshVisualization.
    this.geometry = drawn.quickClone();
    drawn.dispose();
    this.geometry.drawGeometry();
    this.geometry.computeVertexRings();
  }
}

THREEkv.Measurement = Measurement;
