const NAMES: Readonly<Record<string, string>> = {
  xz: 'Bottom / Top',
  xy: 'Back / Front',
  yz: 'Left / Right',
};

/** The planes as panels and tutorials call them. */
export const bendingPlaneNames = {
  getName: (plane: string) => NAMES[plane] ?? 'unknown',
  getValue: (name: string) => Object.keys(NAMES).find((plane) => NAMES[plane] === name) ?? 'unknown',
};
