/*
 * Turns the workspace's state into a plain record and gives a record's values back to the grid. On
 * the way in, mergeSettings lays a stored record over the defaults, boundWorkspace brings size and
 * step into range, and applyGridLook sets planes, theme, colours and visibility. On the way out,
 * readGridSettings asks the grid and the scene helpers for their present values. Nothing is kept
 * here between calls: everything comes in as an argument. applyGridLook leaves size, step and
 * number of views to its caller.
 */
import { Color, type ColorRepresentation } from 'three';
import { isRecord } from '../../../kernel/base/isRecord';
import type { GridColor, GridXYZ3 } from '../../../kernel/scene/gridXYZ3';
import { PLANE_NAMES, type PlaneName } from '../../../kernel/scene/planes';
import { ReferenceImage } from '../../../kernel/scene/referenceImages';
import type { EnvironmentSettings } from '../look/environment';
import type { ScenePreferences } from '../preferences';
import type { SceneGraph } from '../sceneGraph';

export type OrientationMode = 'XZY' | 'XYZ';

/** A reference image as the grid settings keep it. */
export interface ReferenceImageSettings {
  plane: string;
  scale: number;
  x: number;
  y: number;
  z: number;
  rotation: number;
  isVisible: boolean;
  isLocked: boolean;
  id: string;
  name: string;
  /** Percent. */
  opacity: number;
}

export interface EnvironmentMapSettings {
  environmentMapUsed: boolean;
  currentEnvironmentMapName: string;
}

/** The workspace settings, stored with every scene and in the panel settings "gridSettings". */
export type GridSettings = {
  /**
   * The three planes go by the grid's own names elsewhere: `pfront` is XY, `ptop` is XZ and
   * `pright` is YZ. The other four flags are set for the whole grid at once.
   */
  show: {
    lines: boolean;
    colors: boolean;
    measurements: boolean;
    labels: boolean;
    pfront: boolean;
    ptop: boolean;
    pright: boolean;
  };
  /** Edge of the workspace cube. */
  size: number;
  step: number;
  viewports: number;
  /** Six hexadecimal digits per plane. */
  planeColor: Record<PlaneName, string>;
  lineColor: Record<PlaneName, string>;
  envColor: ColorRepresentation;
  /** Percent, as is `intensity`. */
  opacity: number;
  intensity: number;
  orientationMode: OrientationMode;
  /**
   * Written into the record from the grid, as are the two flags below, but applyGridLook takes all
   * three from the user's preferences instead.
   */
  themeMode: string;
  applyThemeModeToGrid: boolean;
  applyThemeModeToBackground: boolean;
  /**
   * With null, applyGridLook falls back to 'left'.
   */
  positionCubeMode: string | null;
  referenceImages: Record<string, ReferenceImageSettings>;
  selectionColor: string;
  highlightColor: string;
  wireframeColor: string;
  backFaceColor: string;
  envMap: string;
} & Partial<EnvironmentSettings>;

export const LARGEST_WORKSPACE = 1_000_000;
export const SMALLEST_WORKSPACE = 50;
const SMALLEST_STEP = 0.1;
/**
 * Taken when the step asked for rounds to less than the smallest one, as with 0, a missing value
 * or text that is no number.
 */
const USUAL_STEP = 5;

/** A deep copy of the defaults with the record's values over them; a group of values that is missing keeps them. */
export function mergeSettings<Settings extends object>(defaults: Settings, record: object): Settings {
  // The clone keeps the caller's defaults unchanged, at every depth, because the recursion below
  // writes only into copies.
  const merged: Record<string, unknown> = structuredClone(defaults) as Record<string, unknown>;
  for (const [name, value] of Object.entries(record)) {
    // An undefined value counts as missing. `__proto__` is skipped because assigning to it would
    // replace the prototype of the result instead of adding a value.
    if (value === undefined || name === '__proto__') continue;
    const base = merged[name];
    if (value === null && isRecord(base)) continue;
    // Groups merge name by name: defaults of lines true and labels true under a record with only
    // labels false give lines true, labels false. Anything else replaces the default whole, and
    // names that the defaults lack are taken over too.
    merged[name] = isRecord(base) && isRecord(value) ? mergeSettings(base, value) : value;
  }
  return merged as Settings;
}

/**
 * What is no number becomes 0, so the bounds that follow never meet NaN.
 */
const toOneDecimal = (value: unknown) => Math.round((Number(value) || 0) * 10) / 10;
/** A sixteenth of an inch has four decimals in millimetres. */
const toFourDecimals = (value: unknown) => Math.round((Number(value) || 0) * 10_000) / 10_000;

/** The size and step that the workspace takes for what a record says. */
export function boundWorkspace(size: unknown, step: unknown): { size: number; step: number; recovered: boolean } {
  // Rounded to one decimal only for comparing; the result itself keeps four.
  const asked = { size: toOneDecimal(size), step: toOneDecimal(step) };
  const bounded = {
    size: Math.min(LARGEST_WORKSPACE, Math.max(SMALLEST_WORKSPACE, toFourDecimals(size))),
    step:
      asked.step < SMALLEST_STEP
        ? USUAL_STEP
        : Math.min(LARGEST_WORKSPACE, Math.max(SMALLEST_STEP, toFourDecimals(step))),
  };
  // Both sides are compared at one decimal, so that losing digits beyond the fourth is not
  // reported: a step of 1.5875 is 1.6 on either side.
  const recovered = toOneDecimal(bounded.size) !== asked.size || toOneDecimal(bounded.step) !== asked.step;
  return { ...bounded, recovered };
}

/** A colour text gets exactly one "#" in front, a number stands for its colour; nothing at all gives the fallback. */
export function normalizeColor(value: unknown, fallback: string): GridColor {
  if (value instanceof Color) return value;
  if (typeof value === 'number') return new Color(value);
  const digits = typeof value === 'string' ? value.replace(/^#+/, '') : '';
  return `#${digits || fallback.replace(/^#+/, '')}`;
}

/**
 * Accepts colours as a list in the order of PLANE_NAMES or as a record by plane name. Any other
 * form gives undefined, which normalizeColor turns into the default.
 */
function colorOfPlane(colors: unknown, plane: PlaneName): unknown {
  if (Array.isArray(colors)) return colors[PLANE_NAMES.indexOf(plane)];
  return isRecord(colors) ? colors[plane] : undefined;
}

function readReferenceImages(graph: SceneGraph): Record<string, ReferenceImageSettings> {
  const settings: Record<string, ReferenceImageSettings> = {};
  for (const image of graph.referenceImages.images.children) {
    if (!(image instanceof ReferenceImage) || !image._data) continue;
    const { plane, scale, x, y, z, rotation, isVisible, isLocked, id, name, opacity } = image._data;
    // Keyed by id, so of two images with the same id the later one stays. The opacity is held in a
    // wrapper and is stored as its bare value.
    settings[id] = { plane, scale, x, y, z, rotation, isVisible, isLocked, id, name, opacity: opacity.value };
  }
  return settings;
}

/** The record of how the workspace is now. */
export function readGridSettings(graph: SceneGraph, vignetteIntensity: number): GridSettings {
  const { grid, helpers } = graph;
  const perPlane = (read: (plane: PlaneName) => string) => ({ XY: read('XY'), YZ: read('YZ'), XZ: read('XZ') });
  return {
    ...helpers.appliedEnvironment,
    show: {
      lines: grid.getLinesVisibility(),
      colors: grid.getColorPlanesVisibility(),
      measurements: grid.getRulerPlanesVisibility(),
      labels: grid.getLabelsVisibility(),
      pfront: grid.getPlaneVisibility('XY'),
      ptop: grid.getPlaneVisibility('XZ'),
      pright: grid.getPlaneVisibility('YZ'),
    },
    size: toFourDecimals(grid.getSize()),
    step: toFourDecimals(grid.getStep()),
    viewports: grid.getViewports(),
    planeColor: perPlane((plane) => grid.getColorPlane(plane)),
    lineColor: perPlane((plane) => grid.getColorGrid(plane)),
    envColor: grid.getEnvColor(),
    opacity: grid.getOpacity() * 100,
    intensity: vignetteIntensity * 100,
    orientationMode: grid.getOrientationMode(),
    themeMode: grid.getThemeMode(),
    applyThemeModeToGrid: grid.getIsDarkThemeToGrid(),
    applyThemeModeToBackground: grid.getIsDarkThemeToBackground(),
    positionCubeMode: grid.getPositionCubeMode(),
    referenceImages: readReferenceImages(graph),
    selectionColor: helpers.selectionColor.getHexString(),
    highlightColor: helpers.highlightColor.getHexString(),
    wireframeColor: helpers.wireframeColor.getHexString(),
    backFaceColor: helpers.backFaceColor.getHexString(),
    envMap: helpers.currentEnvironmentMapName,
  };
}

/** Gives the grid the look that the settings and the user's theme ask for. */
export function applyGridLook(
  grid: GridXYZ3,
  settings: GridSettings,
  defaults: GridSettings,
  preferences: ScenePreferences,
): void {
  const { show } = settings;
  grid.setPlaneVisibility(show.pfront, 'XY');
  grid.setPlaneVisibility(show.pright, 'YZ');
  grid.setPlaneVisibility(show.ptop, 'XZ');
  grid.setEnvColor(settings.envColor);
  grid.setOpacity(settings.opacity / 100);
  grid.setThemeMode(preferences.themeMode);
  grid.setIsDarkThemeToGrid(preferences.applyThemeModeToGrid);
  grid.setIsDarkThemeToBackground(preferences.applyThemeModeToBackground);
  grid.updateGridDarkMode();
  grid.updateBackgroundDarkMode();
  for (const plane of grid.gridNames) {
    // Each plane falls back on its own default, so one missing colour does not affect the other
    // two.
    const planeColor = normalizeColor(colorOfPlane(settings.planeColor, plane), defaults.planeColor[plane]);
    const lineColor = normalizeColor(colorOfPlane(settings.lineColor, plane), defaults.lineColor[plane]);
    // The plain colours of one theme are not a choice of the user's: the other theme shows its own.
    grid.setColorPlane(grid.matchTheme(planeColor, plane, 'planes'), plane);
    grid.setColorGrid(grid.matchTheme(lineColor, plane, 'lines'), plane);
  }
  grid.setLinesVisibility(show.lines);
  grid.setColorPlanesVisibility(show.colors);
  grid.setRulerPlanesVisibility(show.measurements);
  grid.setLabelsVisibility(show.labels);
  grid.setOrientationMode(settings.orientationMode);
  grid.setPositionCubeMode(settings.positionCubeMode ?? 'left');
}
