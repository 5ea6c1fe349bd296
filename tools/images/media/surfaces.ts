/*
 * Computes textures spot by spot: a surface is a function that returns the height and colour at a
 * place, with no stored image behind it. For bricks and wood, a bond first finds the piece under
 * the spot, and the material then colours it; cobbles and ice get their cells from `findCell`, and
 * roofs look up overlapping tiles. Random numbers hang only on a piece's place and a salt, so
 * neighbouring samples agree about the piece they share. `SURFACES` pairs these makers with their
 * measures and tones.
 */
import {
  blend,
  type CellPattern,
  clamp,
  clouds,
  findCell,
  noise,
  type Rgb,
  random,
  rgb,
  shade,
  smoothstep,
  wrap,
} from './noise';

/** One spot of a surface; x runs right and y down, both from 0 to 1, and the pattern repeats beyond. */
export type Surface = (x: number, y: number) => { height: number; color: Rgb };

/** A stone or plank: how far the spot lies inside it, where on it, and its own random numbers. */
interface Piece {
  /**
   * Measured as a share of the whole square, unlike the `inside` of `findCell`, which counts in
   * cells.
   */
  inside: number;
  along: number;
  across: number;
  /**
   * Each trait takes a salt of its own, as equal salts would tie two traits together.
   */
  own(salt: number): number;
}
type Bond = (x: number, y: number) => Piece;

/**
 * The nearest of the four edges decides: 0.1 along a length of 0.333 and 0.02 across a width of
 * 0.125 gives `inside` 0.02. Column and row serve only as the piece's identity, so a bond must
 * pass the same pair for every spot of a piece.
 */
function toPiece(along: number, across: number, length: number, width: number, column: number, row: number): Piece {
  const inside = Math.min(along, length - along, across, width - across);
  return { inside, along, across, own: (salt) => random(column, row, salt) };
}

/** Rows of equal pieces, each row shifted against the one above. */
const runningBond =
  (columns: number, rows: number, shift: (row: number) => number): Bond =>
  (x, y) => {
    const row = Math.floor(wrap(y) * rows);
    // Counts in pieces, so the whole part names the piece and the rest is the place in it. With 3
    // columns and a shift of half a piece, x = 0.1 gives 0.8 in row 1. Half shifts need an even
    // number of rows to go on across the seam.
    const place = wrap(x + shift(row) / columns) * columns;
    return toPiece(wrap(place) / columns, wrap(y * rows) / rows, 1 / columns, 1 / rows, Math.floor(place), row);
  };

/** Long and short faces in turn. */
const flemishBond: Bond = (x, y) => {
  const row = Math.floor(wrap(y) * 10);
  // A row is six short faces wide, and odd rows move by 1.5 of them, which sets each short face
  // over the middle of a long one.
  const place = wrap(x + (row % 2) * 0.25) * 6;
  const isLong = wrap(place, 3) < 2;
  // Each group of three units is a long face of two and a short one. Place 3.6 lies in the long
  // face that starts at 3, place 2.4 in the short one that starts at 2.
  const start = Math.floor(place / 3) * 3 + (isLong ? 0 : 2);
  return toPiece((place - start) / 6, wrap(y * 10) / 10, (isLong ? 2 : 1) / 6, 1 / 10, start, row);
};

/** Pieces so many times as long as wide, laid in a zigzag. */
const herringbone =
  (length: number, cells: number): Bond =>
  (x, y) => {
    const [u, v] = [wrap(x) * cells, wrap(y) * cells];
    const [column, row] = [Math.floor(u), Math.floor(v)];
    // Along a row, `length` cells of a lying piece are followed by as many cells of upright ones,
    // and each row moves this by one cell. `cells` must be a multiple of twice the length, or the
    // zigzag breaks at the seam.
    const step = wrap(column - row, 2 * length);
    if (step < length) {
      return toPiece(
        (step + wrap(u)) / cells,
        wrap(v) / cells,
        length / cells,
        1 / cells,
        wrap(column - step, cells),
        row,
      );
    }
    const down = 2 * length - 1 - step;
    // The added `cells` keeps the random numbers of upright pieces apart from those of lying ones.
    // The row needs its wrap because a piece can begin above the square: with length 2, column 2
    // of row 0 belongs to a piece from row -1.
    return toPiece(
      (down + wrap(v)) / cells,
      wrap(u) / cells,
      length / cells,
      1 / cells,
      column + cells,
      wrap(row - down, cells),
    );
  };

/** Squares of strips, turned against their neighbours. */
const basketWeave: Bond = (x, y) => {
  const [column, row] = [Math.floor(wrap(x) * 2), Math.floor(wrap(y) * 2)];
  const [along, across] = (column + row) % 2 ? [wrap(y * 2), wrap(x * 2)] : [wrap(x * 2), wrap(y * 2)];
  // Four strips fill a square, so the column times four plus the strip gives each strip in a row
  // of squares its own number.
  return toPiece(along / 2, wrap(across * 4) / 8, 1 / 2, 1 / 8, column * 4 + Math.floor(across * 4), row);
};

/**
 * Blends the two tones next to the share, which must lie from 0 to 1. With three tones, 0.75
 * becomes place 1.5, halfway between the last two.
 */
const pick = (tones: readonly number[], share: number): Rgb => {
  const place = share * (tones.length - 1);
  return blend(rgb(tones[Math.floor(place)]), rgb(tones[Math.ceil(place)]), wrap(place));
};

const grit = (x: number, y: number) => noise(x, y, 200, 200, 91) * 0.6 + noise(x, y, 90, 90, 92) * 0.4;

const bricks =
  (bond: Bond, tones: readonly number[], mortar: number): Surface =>
  (x, y) => {
    const { inside, own } = bond(x, y);
    // Noise shifts the border itself, so colour and height follow the same ragged outline.
    const edge = inside + clouds(x, y, 24, 3, 3) * 0.003;
    const stone = smoothstep(0.005, 0.01, edge);
    const stains = clouds(x, y, 12, 7);
    const face = shade(pick(tones, own(1)), 0.92 + own(2) * 0.16 + stains * 0.14 + grit(x, y) * 0.06);
    const joint = shade(rgb(mortar), 1 + grit(x, y) * 0.1 - smoothstep(0.002, 0.007, edge) * 0.22);
    // The height still climbs up to 0.016, after the colour has become all stone at 0.01, which
    // rounds the stone's rim.
    const height = 0.2 + smoothstep(0.004, 0.016, edge) * (0.55 + own(3) * 0.12 + stains * 0.06) + grit(x, y) * 0.015;
    return { height, color: blend(joint, face, stone) };
  };

const cobbles =
  (pattern: CellPattern, tones: readonly number[], earth: number): Surface =>
  (x, y) => {
    const { inside, tone } = findCell(x + clouds(x, y, 6, 11, 2) * 0.014, y + clouds(x, y, 6, 17, 2) * 0.014, pattern);
    // A quarter circle: steep at the rim, flat on top. An `inside` of 0.18 is halfway in and
    // already gives 0.87; the clamp keeps the root's argument from going below zero.
    const dome = Math.sqrt(1 - (1 - clamp((inside - 0.02) / 0.32)) ** 2);
    const stains = clouds(x, y, 16, 23);
    const face = shade(pick(tones, tone), 0.6 + dome * 0.42 + stains * 0.13 + grit(x, y) * 0.07);
    const color = blend(shade(rgb(earth), 1 + grit(x, y) * 0.35), face, smoothstep(0.015, 0.05, inside));
    return { height: 0.1 + dome * (0.68 + tone * 0.15) + stains * 0.025 + grit(x, y) * 0.01, color };
  };

interface Roofing {
  columns: number;
  rows: number;
  stagger: number;
  /** How far the lower edge draws back from the middle (0) to the sides (1) of a tile, in rows. */
  edge(side: number): number;
  /** The tile's curve across, from 0 to 1. */
  arch(across: number): number;
  tones: readonly number[];
}

const roof =
  ({ columns, rows, stagger, edge, arch, tones }: Roofing): Surface =>
  (x, y) => {
    // `toEnd` is the distance in rows down to the tile's lower edge, and negative once the spot
    // lies past it.
    const tileOf = (row: number) => {
      const place = wrap(x + (wrap(row, 2) * stagger) / columns) * columns;
      const own = (salt: number) => random(Math.floor(place), wrap(row, rows), salt);
      const end = row + 1 - edge(Math.abs(2 * wrap(place) - 1)) - own(4) * 0.05;
      return { across: wrap(place), own, toEnd: end - y * rows };
    };
    // Where the tile of this row has already ended, the next row's tile shows from beneath. At 2.9
    // rows down, an edge drawn back by 0.24 ends at 2.76, so row 3 is seen.
    const row = Math.floor(y * rows) + (tileOf(Math.floor(y * rows)).toEnd < 0 ? 1 : 0);
    const { across, own, toEnd } = tileOf(row);
    // The tile above casts a shadow: light starts at 0.35 right below its edge and is full a
    // quarter of a row further down.
    const shadow = 0.35 + 0.65 * smoothstep(0, 0.25, -tileOf(row - 1).toEnd);
    const gap = smoothstep(0.005, 0.035, Math.min(across, 1 - across));
    const weather = clouds(x, y, 10, 31) * 0.12 + noise(x, y, 70, 8, 37) * 0.05 + grit(x, y) * 0.04;
    const light = (0.72 + arch(across) * 0.33 + weather) * shadow * (0.45 + 0.55 * gap);
    const height = (0.15 + (1 - clamp(toEnd / 1.5)) * 0.45 + arch(across) * 0.35) * (0.7 + 0.3 * gap);
    return {
      height: height * (0.8 + 0.2 * smoothstep(0, 0.04, toEnd)) + weather * 0.04,
      color: shade(pick(tones, own(5)), light),
    };
  };

/** The planks cut a trunk's rings at a slant, each at its own distance from the heart. */
const wood =
  (bond: Bond, early: number, late: number): Surface =>
  (x, y) => {
    const { inside, along, across, own } = bond(x, y);
    const seed = Math.floor(own(6) * 1000);
    // The cut's distance from the heart grows along the plank, which draws the rings out into long
    // arches.
    const depth = 0.02 + own(7) * 0.05 + along * (0.05 + own(8) * 0.06) + noise(along, across, 5, 14, seed) * 0.005;
    const ring = wrap(Math.hypot(across - own(9) * 0.16, depth) * 85 + noise(along, across, 9, 60, seed + 1) * 0.12);
    // Darkens slowly through a ring and drops quickly at its end. At 0.6 it is 0.5, at 0.85 full,
    // and at 1 it is back to none, so that rings join without a jump.
    const dark = smoothstep(0.35, 0.85, ring) * (1 - smoothstep(0.85, 1, ring));
    const fibres = noise(along, across, 14, 260, seed + 2);
    const joint = smoothstep(0.0008, 0.0045, inside);
    const light = (0.86 + own(10) * 0.24 + fibres * 0.06) * (0.3 + 0.7 * joint);
    return {
      height: 0.25 + joint * 0.5 - dark * 0.04 + fibres * 0.012,
      color: shade(blend(rgb(early), rgb(late), dark * 0.8), light),
    };
  };

const ice: Surface = (x, y) => {
  const [u, v] = [x + clouds(x, y, 12, 41, 3) * 0.008, y + clouds(x, y, 12, 47, 3) * 0.008];
  const floe = findCell(u, v, { count: 3, seed: 51, scatter: 0.95, rounding: 0.002 });
  const splinter = findCell(u, v, { count: 8, seed: 57, scatter: 1, rounding: 0.002 });
  // The noise lets the small cracks show only in patches.
  const fine = (1 - smoothstep(0, 0.025, splinter.inside)) * smoothstep(-0.15, 0.3, clouds(x, y, 4, 61, 2));
  const crack = Math.max(1 - smoothstep(0, 0.014, floe.inside), fine * 0.7);
  const frost = clamp(
    0.3 + clouds(x, y, 4, 67, 6) * 0.4 + floe.tone * 0.15 + (1 - smoothstep(0, 0.13, floe.inside)) * 0.28,
  );
  const color = blend(blend(rgb(0x4b93bf), rgb(0xe1f3fa), frost), rgb(0xffffff), crack);
  return { height: 0.6 + floe.tone * 0.08 + frost * 0.08 - crack * 0.35, color };
};

/** Each digit as one stroke through the points of a grid that is 4 wide and 8 high. */
const DIGITS = [
  '10 30 42 46 38 18 06 02 10',
  '12 30 38',
  '01 10 30 41 43 08 48',
  '01 10 30 41 43 34 24 34 45 47 38 18 07',
  '38 30 06 46',
  '40 00 04 33 44 47 38 18 07',
  '30 10 02 07 18 38 47 45 34 14 05',
  '00 40 18',
  '14 03 01 10 30 41 43 34 14 05 07 18 38 47 45 34',
  '43 34 14 03 01 10 30 41 46 38 18',
].map((stroke) => stroke.split(' ').map(([x, y]) => [Number(x), Number(y)]));

/**
 * Drops the spot onto each line of the stroke, clamped to the line's ends, and keeps the smallest
 * distance. For digit 1, the spot (2, 5) is 1 away from the upright line. Successive points must
 * differ, or the share becomes 0 / 0.
 */
function distanceToDigit(digit: number, x: number, y: number): number {
  const points = DIGITS[digit];
  const distances = points.slice(1).map(([toX, toY], index) => {
    const [fromX, fromY] = points[index];
    const [dx, dy] = [toX - fromX, toY - fromY];
    const share = clamp(((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy));
    return Math.hypot(x - fromX - share * dx, y - fromY - share * dy);
  });
  return Math.min(...distances);
}

const CHECKER_TONES = [0xd9534f, 0xe8a33d, 0x4fa862, 0x3f86c9];

/** Numbered, so that a turned or mirrored island shows. */
const checker: Surface = (x, y) => {
  const [column, row] = [Math.floor(wrap(x) * 4), Math.floor(wrap(y) * 4)];
  const digits = [...String(row * 4 + column + 1)].map(Number);
  // A field is 20 units wide and digits stand 6 apart. The middle of a field gives u = 2 for one
  // digit and 5 for two, the middle of a number 4 or 10 wide.
  const [u, v] = [(wrap(x * 4) - 0.5) * 20 + digits.length * 3 - 1, (wrap(y * 4) - 0.5) * 20 + 4];
  const distance = Math.min(...digits.map((digit, place) => distanceToDigit(digit, u - place * 6, v)));
  const ink = 1 - smoothstep(0.45, 0.65, distance);
  const [paper, pen] = [rgb(0xf4f4f4), rgb(CHECKER_TONES[row])];
  const isColoured = (column + row) % 2 === 0;
  // The negated terms measure from the right and lower edges, so the rim falls off on all four
  // sides.
  const rim = smoothstep(0, 0.04, Math.min(wrap(x * 4), wrap(-x * 4), wrap(y * 4), wrap(-y * 4)));
  const height = 0.4 + (isColoured ? 0.2 * rim : 0) + (1 - smoothstep(0.3, 0.9, distance)) * 0.2;
  return { height, color: isColoured ? blend(pen, paper, ink) : blend(paper, shade(pen, 0.8), ink) };
};

/** By their folder below "textures". */
export const SURFACES: Readonly<Record<string, Surface>> = {
  'basic/basic1': checker,
  'bricks/bricks1': bricks(
    runningBond(3, 8, (row) => row / 2),
    [0x8f3a28, 0xb0513a, 0xc06a45],
    0xcfc7b8,
  ),
  'bricks/bricks2': bricks(flemishBond, [0xa98a58, 0xd2b47c, 0xdfc898], 0x8b8579),
  'bricks/bricks3': bricks(herringbone(2, 8), [0x54322f, 0x86473a, 0x9b6650], 0xa9a398),
  'cobblestone/cobble1': cobbles(
    { count: 5, seed: 1, scatter: 0.85, rounding: 0.06 },
    [0x7b7d80, 0xa3a29d, 0xbab5aa],
    0x3d382f,
  ),
  'cobblestone/cobble2': cobbles(
    { count: 6, seed: 5, scatter: 0.16, rounding: 0.05 },
    [0x5c6168, 0x848890, 0x9c8f8b],
    0x2e2d2a,
  ),
  'cobblestone/cobble3': cobbles(
    { count: 8, seed: 9, scatter: 0.55, stagger: 0.5, rounding: 0.1 },
    [0x8a6a50, 0xc2a47e, 0x9a9690, 0xdcd2c0],
    0x4a4d30,
  ),
  'others/iceTexture': ice,
  'roofing/roof1': roof({
    columns: 5,
    rows: 6,
    stagger: 0.5,
    // Drawn back by 0.24 rows at side 0.8 and by 0.6 at the very side, which makes a round end.
    edge: (side) => 0.6 * (1 - Math.sqrt(1 - side * side)),
    arch: () => 0.7,
    tones: [0xa5432a, 0xc65f38, 0xd27a4a],
  }),
  'roofing/roof2': roof({
    columns: 6,
    rows: 4,
    stagger: 0,
    edge: (side) => 0.16 * side * side,
    arch: (across) => Math.sin(Math.PI * across) ** 0.8 * 1.2 - 0.2,
    tones: [0xb9622f, 0xd98a4e, 0xe0a570],
  }),
  'roofing/roof3': roof({
    columns: 4,
    rows: 6,
    stagger: 0.5,
    // Straight up to side 0.75, then slanted to 0.225 rows at the corners.
    edge: (side) => Math.max(0, side - 0.75) * 0.9,
    arch: () => 0.7,
    tones: [0x434a56, 0x5b6472, 0x77808c],
  }),
  'wood/wood1': wood(
    runningBond(1, 5, (row) => random(row, 0, 2)),
    0xdcb27a,
    0xa8743f,
  ),
  'wood/wood2': wood((x, y) => runningBond(1, 3, (row) => random(row, 0, 4))(y, x), 0x8a5a38, 0x4a2b18),
  'wood/wood3': wood(herringbone(4, 8), 0xc8955a, 0x94622f),
  'wood/wood4': wood(basketWeave, 0xb06a3e, 0x733a1e),
};
