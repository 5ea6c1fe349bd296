const MODES = {
  Unknown: 'unknown',
  Vertices: 'vertices',
  Edges: 'edges',
  Polygons: 'polygons',
  Objects: 'objects',
  Regions: 'regions',
  SavedObjects: 'savedObjects',
  SavedScenes: 'savedScenes',
  Painting: 'painting',
  Moving: 'moving',
  Rotating: 'rotating',
  Twisting: 'twisting',
  CameraZoom: 'camerazoom',
  BlockedUI: 'blocked',
} as const;
export type SelectionMode = (typeof MODES)[keyof typeof MODES];

const ALIASES: Readonly<Record<string, SelectionMode>> = {
  object: MODES.Objects,
  region: MODES.Regions,
  vertex: MODES.Vertices,
  edge: MODES.Edges,
  polygon: MODES.Polygons,
  saveObject: MODES.SavedObjects,
  savedObjects: MODES.SavedObjects,
  saveScene: MODES.SavedScenes,
  savedScenes: MODES.SavedScenes,
  scenes: MODES.SavedScenes,
  scene: MODES.SavedScenes,
};

const known: Readonly<Record<string, SelectionMode>> = { ...MODES, ...ALIASES };

/** What the user selects at present, under every name that events and plugins use for it. */
export const SelectionModes = {
  ...MODES,
  parse(value?: string | null): SelectionMode {
    if (!value) return MODES.Unknown;
    const mode = Object.hasOwn(known, value) ? known[value] : undefined;
    if (!mode) throw new Error(`Unknown selection mode ${value}`);
    return mode;
  },
};
