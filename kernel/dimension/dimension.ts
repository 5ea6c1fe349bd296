/*
 * Measures a length or an angle from the vertices of an object and draws it with lines, an arc,
 * vertex cubes and a text label. Updating from vertices runs in a fixed order: read the places,
 * set up the plane, measure, write the text, then place label and lines. Measuring leaves behind a
 * value and two directions, from which the label can later be moved without measuring again. Edits
 * of name and visibility wait in temporary fields until they are taken over.
 */
import { Box3, type ColorRepresentation, type Mesh, type Sprite, Vector3 } from 'three';
import { showInches, type Units, unitOf } from '../base/units';
import { readVertex } from '../geometry/meshElements';
import '../base/constants';
import { THREEkv } from '../base/namespace';
import type { Geometry, Ids, ProfileGeometry, SceneObject } from '../geometry/contracts';
import { HiddenObject3D } from '../geometry/hiddenObject3D';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import type { Dimension as DimensionContract, DimensionType } from './contracts';
import { makeLabel, TextTexture } from './dimensionLabel';
import { type MeasuredAngle, measureAngle } from './measureAngle';
import { type MeasureLines, makeMeasureLines, makePointCube } from './measureMarks';

declare module '../base/namespace' {
  interface KernelMembers {
    Dimension: typeof Dimension;
  }
}

/**
 * Each segment has its own two ends, so the arc takes 100 positions.
 */
const ARC_SEGMENTS = 50;
/** The dimension line lies this far inside the ends of the extension lines. */
const SET_BACK = 2;
const DEFAULT_DELTA = 20;
/** Lines steeper than this get their label beside them, not above. */
const STEEP = 0.85;

const AXIS_X = new Vector3(1, 0, 0);
const AXIS_Y = new Vector3(0, 1, 0);
/**
 * These four scratch vectors are shared by all dimensions. Their contents hold only until the next
 * method that uses them, so nothing may be kept in them between calls.
 */
const direction = new Vector3();
const standOff = new Vector3();
const setBack = new Vector3();
const point = new Vector3();

const makeLines = (points: number, color: ColorRepresentation): MeasureLines =>
  Object.assign(makeMeasureLines(points, color), { type: 'Dimension' });

const makeVertexCube = (color: ColorRepresentation): Mesh =>
  Object.assign(makePointCube(1, color), { type: 'Dimension' });

/**
 * To be called after positions were written: the flag sends them to the GPU again, and the bounds
 * would otherwise still describe the old lines. `getBoundingBox` reads the box.
 */
function markMoved(lines: MeasureLines): void {
  lines.geometry.getAttribute('position').needsUpdate = true;
  lines.geometry.computeBoundingBox();
  lines.geometry.computeBoundingSphere();
}

/** The length between two vertices of an object, or the angle at the middle one of three, drawn beside them. */
export class Dimension extends HiddenObject3D implements DimensionContract {
  override readonly type = 'Dimension';
  override renderOrder = 0.6;
  _type: DimensionType;
  _relatedObjectUUID: string;
  _value: number;
  _name = '';
  _tmpName = '';
  _units: Units;
  _customNameUsed = false;
  _pointColor: string;
  _lineColor: string;
  _textColor: string;
  _arcColor: string;
  _isVisible = true;
  _tmpIsVisible = true;
  _labelDir: string | number | undefined = undefined;
  _vertexIds: number[];
  /**
   * Runs parallel to `_vertexIds`; the cubes among the children follow the same order.
   */
  _vertices: Vector3[];
  _spriteDelta = DEFAULT_DELTA;
  _plane = new IntersectionPlane(false);
  cubeScale = 1;
  spriteScale = 1;
  /**
   * Has to be declared before the sprite, whose initialiser uses it.
   */
  _dynamicTexture: TextTexture | null = new TextTexture();
  _previewSprite: Sprite | null = makeLabel(this._dynamicTexture as TextTexture);
  /**
   * Unit vector along which the label stands off; `_deltaLines` holds the set-back of length 2.
   */
  _dirLabelsLine = new Vector3();
  _deltaLines = new Vector3();
  _labelLines: MeasureLines;
  _angleArcLines: MeasureLines;
  /**
   * Used when a clone gets no other owner; updates read the geometry they are handed.
   */
  readonly #geometry: Geometry | ProfileGeometry;
  /**
   * Kept apart from the sprite, so the bounding box can still be computed after `removeDimension`
   * has dropped it.
   */
  readonly #labelPosition = new Vector3();

  constructor(
    type: DimensionType,
    relatedObjectUUID: string,
    geometry: Geometry | ProfileGeometry,
    vertexIds: Ids,
    value: number,
    units: Units,
    pointColor?: string,
    lineColor?: string,
    textColor?: string,
    arcColor?: string,
  ) {
    super();
    this._type = type;
    this._relatedObjectUUID = relatedObjectUUID;
    // Holds only until the end of the constructor, where measuring replaces it.
    this._value = value;
    this._units = units;
    this._pointColor = pointColor || THREEkv.DIMENSION_POINT_COLOR;
    this._lineColor = lineColor || THREEkv.DIMENSION_LINE_COLOR;
    this._textColor = textColor || THREEkv.DIMENSION_TEXT_COLOR;
    this._arcColor = arcColor || THREEkv.DIMENSION_ARC_COLOR;
    this._vertexIds = Array.from(vertexIds);
    this._vertices = this._vertexIds.map(() => new Vector3());
    // A length needs three segments, two extension lines and the dimension line between them; an
    // angle needs one, from its corner to the label. The arc stays empty for a length.
    this._labelLines = makeLines(type === 'length' ? 6 : 2, this._lineColor);
    this._angleArcLines = makeLines(type === 'angle' ? ARC_SEGMENTS * 2 : 0, this._arcColor);
    if (this._previewSprite) this.add(this._previewSprite);
    this.add(this._labelLines, this._angleArcLines, ...this._vertices.map(() => makeVertexCube(this._pointColor)));
    this.#geometry = geometry;
    // Has to come last, as it fills the vectors, cubes and lines made above.
    this.updateFromVertices(geometry);
  }

  updateFromVertices(geometry: Geometry | ProfileGeometry): void {
    for (const [index, vertex] of this._vertexIds.entries()) readVertex(geometry, vertex, this._vertices[index]);
    const cubes = this.children.filter((child) => 'isCube' in child && child.isCube);
    for (const [index, cube] of cubes.entries()) cube.position.copy(this._vertices[index]);

    const [first, middle, last] = this.#corners();
    // The order of the points fixes the sense of the normal and so of `_dy`, on which the arc
    // relies. Both axes must be set before the angle is measured, because the arc is drawn from
    // them. For a length, middle and last are the same point and the axes are not used.
    this._plane.setFromCoplanarPoints(first, middle, last);
    this._plane._dx.subVectors(first, middle).normalize();
    this._plane._dy.crossVectors(this._plane._normal, this._plane._dx);
    if (this._type === 'angle') this.#measureAngle(first, middle, last);
    else this.#measureLength(first, last);
    // A custom name stays, while `_value` is measured all the same.
    if (!this._customNameUsed) this.updateDimensionValue();
    this.updateLabelPosition();
  }

  calculateAngleData(): MeasuredAngle {
    return measureAngle(...this.#corners());
  }

  updateAngleArc(angle: number, radius: number): void {
    const [, middle] = this.#corners();
    const { _dx, _dy } = this._plane;
    // The second axis points away from the last arm: an inner angle runs against it.
    const sense = angle > Math.PI ? 1 : -1;
    const positions = this._angleArcLines.geometry.getAttribute('position');
    for (let end = 0; end < positions.count; end++) {
      // Rounding up makes neighbouring segments share a point: ends 0, 1, 2, 3 lie at steps 0, 1,
      // 1, 2, and end 99 at step 50, the full angle. For 60 degrees one step is 1.2 degrees.
      const turned = (angle * Math.ceil(end / 2)) / ARC_SEGMENTS;
      point.copy(middle).addScaledVector(_dx, radius * Math.cos(turned));
      point.addScaledVector(_dy, sense * radius * Math.sin(turned));
      positions.setXYZ(end, point.x, point.y, point.z);
    }
    markMoved(this._angleArcLines);
  }

  updateLabelPosition(): void {
    const [first, middle, last] = this.#corners();
    standOff.copy(this._dirLabelsLine).multiplyScalar(this._spriteDelta);
    // The set-back changes sides with the label. For a length, a delta of 20 puts the dimension
    // line at 18 and a delta of -5 puts it at -3, each time nearer to the measured points.
    setBack.copy(this._deltaLines).multiplyScalar(this._spriteDelta > 0 ? 1 : -1);
    const label = this.#labelPosition;
    const positions = this._labelLines.geometry.getAttribute('position');
    let end = 0;
    // Writes the next line end. Two calls in a row make one segment, so the order of the calls
    // below decides what is joined.
    const write = (from: Vector3, ...offsets: Vector3[]) => {
      point.copy(from);
      for (const offset of offsets) point.add(offset);
      positions.setXYZ(end++, point.x, point.y, point.z);
    };
    if (this._type === 'length') {
      write(first);
      write(first, standOff);
      write(last);
      write(last, standOff);
      write(first, standOff, setBack);
      write(last, standOff, setBack);
      // The middle of the dimension line, set back just like the line itself.
      label.addVectors(first, last).multiplyScalar(0.5).add(standOff).add(setBack);
    } else {
      write(middle);
      write(middle, standOff);
      label.copy(middle).add(standOff).add(setBack);
    }
    markMoved(this._labelLines);
    this._previewSprite?.position.copy(label);
    this._previewSprite?.updateMatrixWorld();
  }

  moveLabel(delta: number = DEFAULT_DELTA): void {
    this._spriteDelta = delta;
    this.updateLabelPosition();
  }

  /**
   * Takes over the edited state rather than flipping the present one; a second call changes
   * nothing.
   */
  toggleVisibility(): void {
    this._isVisible = this._tmpIsVisible;
    this.visible = this._tmpIsVisible;
  }

  /**
   * `_value` stays in millimetres or degrees; only the text is made anew.
   */
  updateUnits(units: Units): void {
    this._units = units;
    if (!this._customNameUsed) this.updateDimensionValue();
  }

  updateDimensionValue(): void {
    const unit = this._type === 'length' ? unitOf(this._units).name : '°';
    // Rounds to one decimal and keeps a trailing zero: 59.96 becomes 60.0.
    const shown = unit === 'in' ? showInches(this._value) : (Math.round(this._value * 10) / 10).toFixed(1);
    this.setName(`${shown} ${unit}`);
  }

  useCustomName(): void {
    // Confirming an unchanged text does not make it the user's, so it goes on following the value.
    if (this._tmpName === this._name) return;
    this._customNameUsed = true;
    this.setName(this._tmpName);
  }

  setName(name: string): void {
    // Keeps the edited name equal to the shown one, so the next edit starts from the present text.
    this._tmpName = name;
    this._name = name;
    this._dynamicTexture?.draw(name, this._textColor);
  }

  removeDimension(): void {
    // A second call ends here. Later updates still work, because they reach sprite and texture
    // through optional access.
    if (!this._previewSprite) return;
    this.remove(this._previewSprite);
    this._previewSprite.material.dispose();
    this._dynamicTexture?.dispose();
    this._previewSprite = null;
    this._dynamicTexture = null;
  }

  override clone(owner?: SceneObject | boolean): this {
    // A boolean or nothing means no new owner: the copy then measures the same object.
    const target = typeof owner === 'object' ? owner : undefined;
    const copy = new Dimension(
      this._type,
      target?.uuid ?? this._relatedObjectUUID,
      target?.geometry ?? this.#geometry,
      this._vertexIds,
      this._value,
      this._units,
      this._pointColor,
      this._lineColor,
      this._textColor,
      this._arcColor,
    );
    copy._customNameUsed = this._customNameUsed;
    // The constructor has already written a measured text, which the copied name replaces.
    copy.setName(this._name);
    // Goes through the temporary field because `toggleVisibility` reads from it; an unfinished
    // edit of the source is not copied.
    copy._tmpIsVisible = this._isVisible;
    copy.toggleVisibility();
    copy.moveLabel(this._spriteDelta);
    copy.cubeScale = this.cubeScale;
    copy.spriteScale = this.spriteScale;
    for (const child of copy.children) if ('isCube' in child && child.isCube) child.scale.setScalar(this.cubeScale);
    copy._previewSprite?.scale.set(45 * this.spriteScale, 30 * this.spriteScale, 1);
    copy._previewSprite?.updateMatrixWorld();
    return copy as this;
  }

  getBoundingBox(): Box3 {
    // Half of the 45 by 30 label. The half width also serves as depth, since a sprite turns with
    // the camera.
    const reach = direction.set(22.5, 15, 22.5).multiplyScalar(this.spriteScale);
    const label = this.#labelPosition;
    const box = new Box3(label.clone().sub(reach), label.clone().add(reach));
    if (this._labelLines.geometry.boundingBox) box.union(this._labelLines.geometry.boundingBox);
    if (this._type === 'angle' && this._angleArcLines.geometry.boundingBox) {
      box.union(this._angleArcLines.geometry.boundingBox);
    }
    return box;
  }

  #corners(): [first: Vector3, middle: Vector3, last: Vector3] {
    // Of two vertices the middle is also the last, index 1; of three it is the one between. The
    // vectors are the stored ones, not copies.
    const count = this._vertices.length;
    return [this._vertices[0], this._vertices[Math.floor(count / 2)], this._vertices[count - 1]];
  }

  #measureAngle(first: Vector3, middle: Vector3, last: Vector3): void {
    const { angle, radius } = this.calculateAngleData();
    this.updateAngleArc(angle, radius);
    // The sum of both arms points between them and leans towards the longer one.
    const towards = this._dirLabelsLine.subVectors(first, middle).add(point.subVectors(last, middle));
    // Opposite arms leave no direction between them.
    if (towards.lengthSq() < 1e-12) towards.copy(this._plane._dy);
    towards.normalize();
    this._deltaLines.copy(towards).multiplyScalar(-SET_BACK);
    // Beyond 180 degrees the measured side lies opposite the space between the arms, so the label
    // goes there.
    if (angle > Math.PI) towards.negate();
    this._value = (angle * 180) / Math.PI;
  }

  #measureLength(first: Vector3, last: Vector3): void {
    direction.subVectors(last, first).normalize();
    const reference = Math.abs(direction.y) > STEEP ? AXIS_X : AXIS_Y;
    // Takes the part along the line out of the reference axis, leaving a right angle: direction
    // (0.6, 0.8, 0) gives (-0.8, 0.6, 0). Choosing the axis by steepness keeps the remainder from
    // vanishing. Equal points have a zero direction and get the plain Y axis.
    this._dirLabelsLine.copy(reference).addScaledVector(direction, -reference.dot(direction)).normalize();
    this._deltaLines.copy(this._dirLabelsLine).multiplyScalar(-SET_BACK);
    this._value = first.distanceTo(last);
  }
}

THREEkv.Dimension = Dimension;
