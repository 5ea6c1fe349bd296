import type { RegionPick } from '../selection/regionHandlers';
import type { RegionSelectionService } from '../selection/regionSelectionService';

export type RegionPickingModeName =
  'findPart' | 'findMaterial' | 'findPolygon' | 'findFace' | 'findEdge' | 'findVertex' | 'findObject';

/** How far a pick in the viewport reaches. */
export interface PickingParameters {
  segmentBased: boolean;
  partSelection: boolean;
  deepSelection: boolean;
  loopSelection: boolean;
  ringSelection: boolean;
  fullSelection: boolean;
  step: number;
  gap: number;
  segmentsAmount: number;
  selectRatio: number;
  tolerance: number;
}

/** One way of picking regions; the region selection service receives all seven through `populatePickingModes`. */
export interface RegionSelectionToolMode {
  readonly _selectionModeName: string;
  readonly _partSelection: boolean;
  readonly isPolygonsAndFacesMode: boolean;
  getName(): RegionPickingModeName;
  getSelectionModeName(): string;
  activate(): void;
  deactivate(): void;
  handleSelection: RegionPick;
  handleClearing(): void;
  /** Drops a half-made loop pick, and switches off what only the open panel shows. */
  onPanelClose(): void;
  getParameters(): PickingParameters;
  setParameters(parameters: { readonly [Name in keyof PickingParameters]?: PickingParameters[Name] | null }): void;
  resetParameters(): void;
}

const DEFAULTS: Readonly<PickingParameters> = {
  segmentBased: false,
  partSelection: false,
  deepSelection: false,
  loopSelection: false,
  ringSelection: false,
  fullSelection: true,
  step: 1,
  gap: 1,
  segmentsAmount: 1,
  selectRatio: 1,
  tolerance: 0,
};

type Handler = keyof RegionSelectionService & `handle${string}Selection`;

const MODES: Readonly<
  Record<RegionPickingModeName, { title: string; handler: Handler; hasLoops?: boolean; isOnlyFaces?: boolean }>
> = {
  findPart: { title: 'Part Selection', handler: 'handlePartSelection' },
  findMaterial: { title: 'Material Selection', handler: 'handleMaterialSelection' },
  findPolygon: { title: 'Polygon Selection', handler: 'handlePolygonSelection' },
  findFace: { title: 'Face Selection', handler: 'handleFaceSelection', hasLoops: true, isOnlyFaces: true },
  findEdge: { title: 'Edge Selection', handler: 'handleEdgeSelection', hasLoops: true },
  findVertex: { title: 'Vertex Selection', handler: 'handleVertexSelection', hasLoops: true },
  findObject: { title: 'Objects Selection', handler: 'handlePartSelection' },
};

function createMode(name: RegionPickingModeName, regions: RegionSelectionService): RegionSelectionToolMode {
  const { title, handler, hasLoops, isOnlyFaces } = MODES[name];
  let parameters = { ...DEFAULTS };
  const dropHalfMadeLoop = () => {
    if (hasLoops) regions.clearLoopSelection();
  };
  return {
    _selectionModeName: title,
    get _partSelection() {
      return parameters.partSelection;
    },
    isPolygonsAndFacesMode: !isOnlyFaces,
    getName: () => name,
    getSelectionModeName: () => title,
    activate: () => {},
    deactivate: dropHalfMadeLoop,
    handleSelection: (...args) => regions[handler](...args),
    handleClearing: dropHalfMadeLoop,
    onPanelClose() {
      dropHalfMadeLoop();
      parameters = { ...parameters, partSelection: false, loopSelection: false, ringSelection: false };
    },
    getParameters: () => ({ ...parameters }),
    setParameters(given) {
      const present = Object.entries(given).filter(([, value]) => value !== undefined && value !== null);
      parameters = { ...parameters, ...Object.fromEntries(present) };
    },
    resetParameters() {
      parameters = { ...DEFAULTS };
    },
  };
}

export function createRegionPickingModes(
  regions: RegionSelectionService,
): Record<RegionPickingModeName, RegionSelectionToolMode> {
  const names = Object.keys(MODES) as RegionPickingModeName[];
  return Object.fromEntries(names.map((name) => [name, createMode(name, regions)])) as Record<
    RegionPickingModeName,
    RegionSelectionToolMode
  >;
}
