import { THREEkv } from '../base/namespace';
import { type Flag, makeShapeClass, type ShapeWriter } from './shapeWriter';

const ascending = (vertices: number[]) => vertices.sort((a, b) => a - b);

/** A body around the upright axis: rings of points from the top down. */
interface Revolution {
  height: number;
  columns: number;
  rows: number;
  arc: number;
  fill: boolean;
  radiusOf(row: number): number;
}

class RevolutionWriter {
  readonly rings: number[][] = [];
  readonly axis: number[] = [];

  constructor(
    private readonly writer: ShapeWriter,
    private readonly body: Revolution,
  ) {
    for (let row = 0; row <= body.rows; row++) {
      const y = this.#heightOf(row);
      this.rings.push(this.#addRing(row));
      if (body.fill) this.axis.push(this.writer.addPoint(0, y, 0));
    }
  }

  /** The sides column by column from the top down; the first row may come together in a point. */
  addSides(hasApex: boolean): void {
    const { columns, rows } = this.body;
    for (let column = 0; column < columns; column++) {
      const [left, right] = [column / columns, (column + 1) / columns];
      for (let row = 0; row < rows; row++) {
        const [upper, lower] = [this.rings[row], this.rings[row + 1]];
        const [top, bottom] = [1 - row / rows, 1 - (row + 1) / rows];
        if (hasApex && row === 0) {
          this.writer.addFace([upper[0], lower[column], lower[column + 1]], [left, top, left, bottom, right, bottom]);
          continue;
        }
        const corners = [upper[column], lower[column], lower[column + 1], upper[column + 1]];
        this.writer.addFace(corners, [left, top, left, bottom, right, bottom, right, top]);
      }
    }
  }

  /** The walls that close the cut of a partial turn. */
  addWalls(hasApex: boolean): void {
    const { columns, rows, fill } = this.body;
    if (!fill) return;
    for (let row = 0; row < rows; row++) {
      const [upper, lower] = [this.rings[row], this.rings[row + 1]];
      const [above, below] = [this.axis[row], this.axis[row + 1]];
      if (hasApex && row === 0) {
        this.writer.addFace([below, lower[0], upper[0]]);
        this.writer.addFace([upper[0], lower[columns], below]);
      } else {
        this.writer.addFace([above, below, lower[0], upper[0]]);
        this.writer.addFace([upper[columns], lower[columns], below, above]);
      }
    }
  }

  addTop(): void {
    const [rim] = this.rings;
    const centre = this.writer.addPoint(0, this.body.height / 2, 0);
    this.writer.addPolygon(ascending([...rim, centre]), () => {
      for (let column = 0; column < this.body.columns; column++)
        this.writer.addFace([rim[column], rim[column + 1], centre]);
    });
  }

  addBase(startsAtCentre: boolean): void {
    const rim = this.rings[this.body.rows];
    const centre = this.writer.addPoint(0, -this.body.height / 2, 0);
    this.writer.addPolygon(ascending([...rim, centre]), () => {
      for (let column = 0; column < this.body.columns; column++) {
        const outer = [rim[column + 1], rim[column]];
        this.writer.addFace(startsAtCentre ? [centre, ...outer] : [...outer, centre]);
      }
    });
  }

  #heightOf(row: number): number {
    return this.body.height / 2 - (row / this.body.rows) * this.body.height;
  }

  #addRing(row: number): number[] {
    const radius = this.body.radiusOf(row);
    return Array.from({ length: this.body.columns + 1 }, (_, column) => {
      const angle = (column / this.body.columns) * this.body.arc;
      return this.writer.addPoint(radius * Math.sin(angle), this.#heightOf(row), radius * Math.cos(angle));
    });
  }
}

type ConeSizes = [
  radius: number,
  height: number,
  horizontalSegments: number,
  verticalSegments: number,
  arc?: number,
  unused?: Flag,
  fill?: Flag,
];

export const ConeGeometry = makeShapeClass<ConeSizes>(
  'ConeGeometry',
  7,
  (writer, radius, height, horizontalSegments, verticalSegments, arc = 2 * Math.PI, _, fill) => {
    const body = new RevolutionWriter(writer, {
      height,
      columns: horizontalSegments,
      rows: verticalSegments,
      arc,
      fill: Boolean(fill),
      radiusOf: (row) => (row / verticalSegments) * radius,
    });
    body.addSides(true);
    body.addWalls(true);
    body.addBase(true);
    return (geometry) => {
      const firstPlain = geometry.getFaceTriangles()[horizontalSegments * verticalSegments * 2];
      geometry.getColors().fill(1, firstPlain * 9);
    };
  },
);

type CylinderSizes = [
  topRadius: number,
  bottomRadius: number,
  height: number,
  horizontalSegments: number,
  verticalSegments: number,
  arc?: number,
  unused?: Flag,
  fill?: Flag,
];

export const CylinderGeometry = makeShapeClass<CylinderSizes>(
  'CylinderGeometry',
  8,
  (writer, topRadius, bottomRadius, height, horizontalSegments, verticalSegments, arc = 2 * Math.PI, _, fill) => {
    const body = new RevolutionWriter(writer, {
      height,
      columns: horizontalSegments,
      rows: verticalSegments,
      arc,
      fill: Boolean(fill),
      radiusOf: (row) => topRadius + (row / verticalSegments) * (bottomRadius - topRadius),
    });
    body.addSides(false);
    body.addWalls(false);
    body.addTop();
    body.addBase(false);
  },
);

const classes = { ConeGeometry, CylinderGeometry };

declare module '../base/namespace' {
  interface KernelMembers extends Readonly<typeof classes> {}
}

Object.assign(THREEkv, classes);
