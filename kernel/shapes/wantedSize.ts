export interface WantedSize {
  /** In millimetres; the shape's own where there is none. */
  width?: number | undefined;
  height?: number | undefined;
  /** A side without a wanted size is stretched as the other is. */
  keepsProportion?: boolean;
}

/** What stretches a shape, as large as the second argument says, to the wanted size. */
export function findStretch(
  { width, height, keepsProportion }: WantedSize,
  [ownWidth, ownHeight]: readonly [number, number],
): [number, number] {
  const across = width === undefined ? undefined : width / ownWidth;
  const up = height === undefined ? undefined : height / ownHeight;
  const unasked = (keepsProportion ? (across ?? up) : undefined) ?? 1;
  return [across ?? unasked, up ?? unasked];
}
