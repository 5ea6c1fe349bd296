/*
 * Colours vertices, sets their material values and masks them, without moving them. A stamp
 * refines and culls what was picked, turns each vertex's distance from the hit into a strength and
 * passes it to `paint`, which the masking brush replaces. `repaint` wraps these writes between the
 * journal and the redraw, and `record` later pairs the journal's old values with the current ones
 * for undo.
 */
import { MathUtils, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { countUp } from '../base/sorting';
import type { Ids } from '../geometry/contracts';
import { SculptBaseBrush } from './baseBrush';
import type { Picking } from './picking';
import type { StrokeJournal } from './strokeJournal';
import { gatherTriples, MASK, paintOf, redrawAround } from './vertexLists';

const position = new Vector3();

/** Paints a colour and two material channels onto the vertices. */
export class SculptPaint extends SculptBaseBrush {
  _color = [1, 0.77, 0.34];
  _material = [0.3, 0.95];
  /** At 1 the whole sphere is painted evenly. */
  _hardness = 0.75;

  stroke(picking: Picking): void {
    const vertices = this.cull(this.dynamicTopology(picking), picking);
    const positions = this.geometry.getVertices();
    const [center, radius] = [picking.getIntersectionPoint(), picking.getLocalRadius()];
    // At hardness 1 the exponent is 0, so the strength no longer depends on the distance. At 0.75
    // it is 0.5, and a vertex at three quarters of the radius gets 0.25 ** 0.5 = 0.5 of the
    // intensity.
    const softness = 2 * (1 - this._hardness);
    this.repaint(vertices, (at) => {
      const share = position.fromArray(positions, at).distanceTo(center) / radius;
      // From the radius outwards the base would be zero or negative, and a fractional power of a
      // negative number is NaN.
      if (share < 1) this.paint(at, (1 - share) ** softness * this._intensity);
    });
  }

  /** Paints the vertex whose numbers begin at `at`. */
  paint(at: number, strength: number): void {
    const { colors, materials } = paintOf(this.geometry);
    const weight = strength * materials[at + MASK];
    for (let part = 0; part < 3; part++) colors[at + part] += (this._color[part] - colors[at + part]) * weight;
    for (let part = 0; part < 2; part++) materials[at + part] += (this._material[part] - materials[at + part]) * weight;
  }

  collectUndoRedoData(vertexIndexes: Ids): { vertexIndexes: Ids; colors: Float64Array; materials: Float64Array } {
    const { colors, materials } = paintOf(this.geometry);
    return {
      vertexIndexes,
      colors: gatherTriples(colors, vertexIndexes),
      materials: gatherTriples(materials, vertexIndexes),
    };
  }

  protected repaint(vertices: Ids, paintAt: (at: number) => void): void {
    if (vertices.length === 0) return;
    // Must come before the first write, or the journal would hold painted values as the old ones.
    this.journal.rememberVertices(vertices);
    for (let index = 0; index < vertices.length; index++) paintAt(vertices[index] * 3);
    redrawAround(this.geometry, vertices);
  }

  protected override record({ before }: StrokeJournal): void {
    const { vertexIndexes, colors, materials } = this.collectUndoRedoData(before.readVertices());
    const [, oldColors, oldMaterials] = before.readColumns();
    if (vertexIndexes.length === 0) return;
    this._main
      .getCurrentUndoGesture()
      ?.rememberVerticesColors(vertexIndexes, oldColors, oldMaterials, null, colors, materials, null);
  }
}

/** Freezes vertices against the other brushes. They are drawn darker, and keep their own colours. */
export class SculptMasking extends SculptPaint {
  /**
   * Mask 1 is free and 0 is frozen. The old mask is no factor here, unlike in SculptPaint, so a
   * frozen vertex can be freed again. With sign 1, strength 0.5 takes 0.3 to -0.2, which is
   * clamped to 0.
   */
  override paint(at: number, strength: number): void {
    const { materials } = paintOf(this.geometry);
    materials[at + MASK] = MathUtils.clamp(materials[at + MASK] - strength * this.sign, 0, 1);
  }

  clear(): void {
    const { materials } = paintOf(this.geometry);
    this.repaint(this.getMaskedVertices(), (at) => {
      materials[at + MASK] = 1;
    });
  }

  invert(): void {
    const { materials } = paintOf(this.geometry);
    this.repaint(countUp(this.geometry.getVertexAmount()), (at) => {
      materials[at + MASK] = 1 - materials[at + MASK];
    });
  }
}

const brushes = { SculptPaint, SculptMasking };

declare module '../base/namespace' {
  interface KernelMembers extends Readonly<typeof brushes> {}
}

Object.assign(THREEkv, brushes);
