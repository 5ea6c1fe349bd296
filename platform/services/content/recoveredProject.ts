/** What a project looks like again when only its objects' geometry is left. */
const GRID_SETTINGS = {
  show: { lines: true, colors: true, measurements: false, labels: true, pfront: false, ptop: true, pright: false },
  size: 700,
  step: 50,
  viewports: 1,
  planeColor: { XY: 'bdbdbd', YZ: 'e0e0e0', XZ: 'ffffff' },
  lineColor: { XY: '444444', YZ: '888888', XZ: '666666' },
  opacity: 60,
  intensity: 60,
  orientationMode: 'XZY',
  themeMode: 'light',
  applyThemeModeToGrid: false,
  applyThemeModeToBackground: false,
  positionCubeMode: 'left',
  referenceImages: {},
  selectionColor: 'ebd32e',
  highlightColor: 'e5735a',
  wireframeColor: '31708b',
  backFaceColor: 'f032e6',
  envMap: 'pillars',
};

/**
 * The matrix is the identity but for the 50 in its fourteenth place: in column order that moves
 * the object by 50 along Y. Both timestamps are the same for every object, so they say nothing
 * about stored geometry. With `overrideGeometryVersions` set, `#placeGeometry` never takes
 * `geometryTimestamp` for a reference to the previous version, which may then become obsolete.
 */
const recoverObject = (id: string) => ({
  uuid: id,
  timestamp: 2022042308362416,
  geometryTimestamp: 2022042308362417,
  matrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 50, 0, 1],
  name: id,
  visible: true,
  locked: false,
  overrideGeometryVersions: true,
  persistedPreview: true,
});

export const recoveredName = (projectId: string) => `RECOVERED-${projectId}`;

/**
 * An id given twice yields one object, and an empty list a project without objects. The grid
 * settings are cloned, so changing one project's nested colors leaves the next one's alone.
 */
export function recoverProject(projectId: string, objectIds: readonly string[]) {
  return {
    name: recoveredName(projectId),
    id: `entity.${projectId}`,
    materialSettings: { customTextures: {}, customEnvironmentMaps: {} },
    alphaBrushes: {},
    cameraSettings: { mode: 'perspective' },
    gridSettings: structuredClone(GRID_SETTINGS),
    selection: { objects: [], polygons: {}, type: 'objects' },
    objects: Object.fromEntries(objectIds.map((id) => [id, recoverObject(id)])),
    guides: {},
  };
}
