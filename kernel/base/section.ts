/** Per point of a cross-section: the shares of the ways from the edge into its two faces. */
export type Section = readonly (readonly [first: number, second: number])[];

export interface SectionShape {
  /** Strips across. */
  level: number;
  /** 0.5 is round, 0 flat, below it hollow. */
  profileOffset: number;
  /** Where the summit stands along the chord. */
  profileWeight: number;
}

/**
 * The curve from the first face to the second, whose ways into them enclose the angle with this cosine: an arc that
 * touches both, in equal steps, with its height over the chord changed by the shape.
 */
export function makeSection(cosine: number, { level, profileOffset, profileWeight }: SectionShape): Section {
  const half = Math.acos(Math.min(1, Math.max(-1, cosine))) / 2;
  /** From the edge to the chord, and half of the chord. */
  const [depth, width] = [Math.max(Math.cos(half), 1e-9), Math.max(Math.sin(half), 1e-9)];
  const radius = width / depth;
  const sweep = Math.PI / 2 - half;
  const summit = radius * (1 - Math.cos(sweep));
  return Array.from({ length: level + 1 }, (_, step): [number, number] => {
    if (step === 0) return [1, 0];
    if (step === level) return [0, 1];
    const turn = sweep * ((2 * step) / level - 1);
    const height = radius * (Math.cos(turn) - Math.cos(sweep));
    const lean = summit > 0 ? (2 * profileWeight - 1) * width * (height / summit) : 0;
    const along = (radius * Math.sin(turn) + lean) / (2 * width);
    const share = (1 - (height * 2 * profileOffset) / depth) / 2;
    return [share - along, share + along];
  });
}
