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
  handleSelection(...args: unknown[]): unknown;
  handleClearing(): void;
  /** Drops a half-made loop pick. */
  onPanelClose(): void;
  getParameters(): PickingParameters;
  setParameters(parameters: { readonly [Name in keyof PickingParameters]?: PickingParameters[Name] | null }): void;
  resetParameters(): void;
}
