/** Solves one system of equations for several right sides; both are used up. */
function solve(matrix: number[][], sides: number[][]): number[][] {
  const size = matrix.length;
  for (let column = 0; column < size; column++) {
    let pivot = column;
    for (let row = column + 1; row < size; row++) {
      if (Math.abs(matrix[row][column]) > Math.abs(matrix[pivot][column])) pivot = row;
    }
    [matrix[column], matrix[pivot]] = [matrix[pivot], matrix[column]];
    [sides[column], sides[pivot]] = [sides[pivot], sides[column]];
    for (let row = 0; row < size; row++) {
      const factor = row === column ? 0 : matrix[row][column] / matrix[column][column];
      if (factor === 0) continue;
      for (let at = column; at < size; at++) matrix[row][at] -= factor * matrix[column][at];
      for (let at = 0; at < sides[row].length; at++) sides[row][at] -= factor * sides[column][at];
    }
  }
  return sides.map((row, at) => row.map((value) => value / matrix[at][at]));
}

/** For each knot how its second derivative follows from the value at every knot. */
function findBends(gaps: readonly number[], knots: number, isClosed: boolean): number[][] {
  const matrix = Array.from({ length: knots }, () => new Array<number>(knots).fill(0));
  const sides = Array.from({ length: knots }, () => new Array<number>(knots).fill(0));
  if (knots === 2) return sides;
  for (let knot = isClosed ? 0 : 1; knot < (isClosed ? knots : knots - 1); knot++) {
    const [previous, next] = [(knot + knots - 1) % knots, (knot + 1) % knots];
    const [left, right] = [gaps[previous], gaps[knot]];
    matrix[knot][previous] += left;
    matrix[knot][knot] += 2 * (left + right);
    matrix[knot][next] += right;
    sides[knot][previous] += 6 / left;
    sides[knot][knot] -= 6 / left + 6 / right;
    sides[knot][next] += 6 / right;
  }
  if (isClosed) return solve(matrix, sides);
  for (const [row, a, b, c] of [
    [0, 0, 1, 2],
    [knots - 1, knots - 1, knots - 2, knots - 3],
  ]) {
    // Three knots make one parabola; more make one cubic of the first two pieces, and of the last two.
    const [near, far] = [gaps[Math.min(a, b)], gaps[Math.min(b, c)]];
    matrix[row][a] = knots === 3 ? 1 : far;
    matrix[row][b] = knots === 3 ? -1 : -(near + far);
    if (knots > 3) matrix[row][c] = near;
  }
  return solve(matrix, sides);
}

/**
 * The weights of a cubic spline through values at the knots: `weightsAt(piece, share)` tells how much of each value
 * makes the one at that share of the piece. Closed, there is one more piece, back to the first knot.
 */
export function splineWeights(gaps: readonly number[], knots: number, isClosed: boolean) {
  const bends = findBends(gaps, knots, isClosed);
  return (piece: number, share: number): number[] => {
    const next = (piece + 1) % knots;
    const rest = 1 - share;
    const square = gaps[piece] ** 2 / 6;
    const weights = bends[piece].map(
      (bend, knot) => square * ((rest ** 3 - rest) * bend + (share ** 3 - share) * bends[next][knot]),
    );
    weights[piece] += rest;
    weights[next] += share;
    return weights;
  };
}
