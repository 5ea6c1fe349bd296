/** Of the first loading of the objects. */
export enum State {
  Initial,
  InitialLoading,
  Loaded,
}

export enum SlicerState {
  Initial,
  Slicing,
  Done,
}

export enum PreviewState {
  Solid,
  Sliced,
}

/** What is open on the preview, so that the other overlays can make room. */
export enum UIGlobalStateFlags {
  SETTINGS_PANEL_IS_OPENED = 1,
  SIMULATION_CONTROLS_IS_SHOWN = 2,
  POSITIONS_PANEL_IS_OPENED = 4,
}

export enum Page {
  Printer,
  Quality,
  Material,
  Support,
  Adhesion,
  MeshFixes,
}

export enum QualityPage {
  LayerHeight,
  Shell,
  Infill,
  Speed,
  Travel,
  Cooling,
}

export enum Pages {
  DefaultValues,
  QualityProfiles,
  MaterialProfiles,
  VarianceProfiles,
}
