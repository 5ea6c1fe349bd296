import {
  Box3,
  type Color,
  type ColorRepresentation,
  DoubleSide,
  Group,
  MathUtils,
  MeshBasicMaterial,
  type Object3D,
  Vector3,
} from 'three';
import { THREEkv } from '../base/namespace';
import { CartesianPlanes, PLANE_ROTATIONS } from './cartesianPlanes';
import { DirectionLabels } from './directionLabels';
import { GridCenterLines1, GridHelper1, limitGrid } from './gridLines';
import { PLANE_NAMES, type PlaneName } from './planes';
import { RulerStrips } from './rulerStrips';
import type { ViewCamera } from './viewCamera';

declare module '../base/namespace' {
  interface KernelMembers {
    GridXYZ3: typeof GridXYZ3;
  }
}

type PerPlane<Value> = Record<PlaneName, Value>;
/** "#" and six hexadecimal digits, or a colour. */
export type GridColor = string | Color;

const { PI } = Math;
/** Edge of the shared planes before they are scaled. */
const PLANE_EDGE = 200;

const LIGHT = {
  planes: { XY: '#bdbdbd', YZ: '#e0e0e0', XZ: '#ffffff' },
  lines: { XY: '#444444', YZ: '#888888', XZ: '#666666' },
};
const DARK = {
  planes: { XY: '#2d2d2d', YZ: '#3b3b3b', XZ: '#4e4e4e' },
  lines: { XY: '#bdbdbd', YZ: '#e0e0e0', XZ: '#ffffff' },
};

/** The world axes along which the two centre lines of each plane run. */
const LINE_AXES: PerPlane<[Vector3, Vector3]> = {
  XY: [new Vector3(1, 0, 0), new Vector3(0, 1, 0)],
  YZ: [new Vector3(0, 0, 1), new Vector3(0, 1, 0)],
  XZ: [new Vector3(1, 0, 0), new Vector3(0, 0, 1)],
};

const viewDirection = new Vector3();
const planeNormal = new Vector3();
const planePosition = new Vector3();
const elementBox = new Box3();

const perPlane = <Value>(make: (plane: PlaneName) => Value): PerPlane<Value> => ({
  XY: make('XY'),
  YZ: make('YZ'),
  XZ: make('XZ'),
});

function asText(color: GridColor): string {
  return typeof color === 'string' ? color : `#${color.getHexString()}`;
}

/** The workspace: a cube that stands on the floor, shown by its floor and the two walls behind it. */
export class GridXYZ3 extends Group {
  /** Drawn before all else: what lies in a plane of it would vanish behind it from half of all sides. */
  override renderOrder = -1;
  size: number;
  step: number;
  /** Half the size. */
  offset = 0;
  viewports = 1;
  /** Drawing size, which the centre lines need for their width. */
  width = 800;
  height = 600;
  opacity = 0.6;
  opacityFromCameraDistance = 1;
  centerLineOpacityFactor = 0.6;
  readonly gridNames: readonly PlaneName[] = PLANE_NAMES;
  readonly gridRotations = PLANE_ROTATIONS;
  readonly gridOffsets = perPlane(() => new Vector3());
  readonly grids: PerPlane<GridHelper1>;
  readonly centerLines: PerPlane<GridCenterLines1>;
  readonly colors: PerPlane<string> = { XY: '#FF0000', YZ: '#0000FF', XZ: '#00FF00' };
  /** The colours last set, as they were given. */
  readonly planeColors: Partial<PerPlane<GridColor>> = {};
  readonly gridColors: Partial<PerPlane<GridColor>> = {};
  readonly planeVisibility: PerPlane<boolean> = { XY: true, YZ: true, XZ: true };
  readonly colorPlanes: CartesianPlanes;
  /** Invisible surfaces of the workspace's size. */
  readonly intersectionPlanes: CartesianPlanes;
  /** The same surfaces grown to cover the whole view. */
  readonly auxIntersectionPlanes: CartesianPlanes;
  /** How the walls stand now; never drawn. */
  readonly directionPlanes: CartesianPlanes;
  readonly rulers: RulerStrips;
  readonly labels: DirectionLabels;
  readonly worldBoundingBox = new Box3();
  linesVisibility = true;
  colorPlanesVisibility = true;
  rulerPlanesVisibility = false;
  labelsVisibility = true;
  themeMode = 'light';
  applyDarkThemeToGrid = false;
  applyDarkThemeToBackground = false;
  orientationMode: 'XZY' | 'XYZ' = 'XZY';
  positionCubeMode = 'left';
  envColor: ColorRepresentation = '#ffffff';
  /** True would mean a workspace that begins at the origin instead of standing around it. */
  setFromOrigin?: boolean;
  readonly #planeColorTexts: string[] = [];
  readonly #colorMaterials: PerPlane<MeshBasicMaterial>;
  /** Those that `keepColors` has noted, and nobody has replaced since but the theme. */
  #keptColors: Record<'planes' | 'lines', Partial<PerPlane<GridColor>>> = { planes: {}, lines: {} };
  #pictureLoaded = false;

  constructor(size = 100, step = 10) {
    super();
    const limited = limitGrid(size, step);
    this.size = limited.size;
    this.step = limited.step;
    this.visible = false;
    this.grids = perPlane(() => new GridHelper1(this.size, this.step));
    this.centerLines = perPlane(() => new GridCenterLines1(this.size));

    this.#colorMaterials = perPlane((plane) => this.#makeColorMaterial(plane));
    const { XY, YZ, XZ } = this.#colorMaterials;
    this.colorPlanes = new CartesianPlanes(PLANE_EDGE, [XY, YZ, XZ]);
    const surface = new MeshBasicMaterial({ color: 0x123123, side: DoubleSide, transparent: true, opacity: 1 });
    this.intersectionPlanes = new CartesianPlanes(PLANE_EDGE, surface);
    this.auxIntersectionPlanes = new CartesianPlanes(PLANE_EDGE, surface);
    this.directionPlanes = new CartesianPlanes(PLANE_EDGE, surface);
    this.intersectionPlanes.visible = false;
    this.auxIntersectionPlanes.visible = false;

    this.rulers = new RulerStrips(() => {
      this.#pictureLoaded = true;
      this.visible = true;
    });
    this.labels = new DirectionLabels(this.size);
    this.add(this.colorPlanes, this.intersectionPlanes, this.auxIntersectionPlanes, this.labels);
    this.add(...Object.values(this.rulers.rulerPlanes));
    this.setGrid(size, step);
  }

  /** Rebuilds the grid; both walls return to their first sides until the next `updateToCamera`. */
  setGrid(size: number, step: number): void {
    const limited = limitGrid(size, step);
    const auxiliaryScale = (this.auxIntersectionPlanes.XY.scale.x * limited.size) / this.size;
    this.size = limited.size;
    this.step = limited.step;
    this.offset = this.size / 2;
    this.#placePlanes(auxiliaryScale);
    this.rulers.place(this.size);
    this.labels.update(this.size);
    this.#refreshVisibility();
    this.setOpacity(this.opacity);
    this.updateCenterLinesMaterialResolutions(this.width, this.height);
    this.updateGridDarkMode();
    this.updateBackgroundDarkMode();
    this.updateWorldBoundingBox();
  }

  /** Keeps the walls behind the workspace as the camera sees it, and fades the lines from afar. */
  updateToCamera(camera: ViewCamera, resize?: boolean): void {
    viewDirection.set(0, 0, -1).applyQuaternion(camera.quaternion);
    if (this.#facesAway('XY')) this.#flipWall('XY', 'z');
    if (this.#facesAway('YZ')) this.#flipWall('YZ', 'x');
    const distance = camera.inPerspectiveMode ? camera.position.length() : this.size / camera.zoom;
    this.opacityFromCameraDistance = Math.min(1, this.size / (0.7 * distance));
    this.#refreshLineOpacity();
    if (resize) this.#growAuxiliaryPlanes(camera);
  }

  setOpacity(opacity: number): void {
    this.opacity = opacity;
    for (const plane of PLANE_NAMES) this.#colorMaterials[plane].opacity = opacity;
    this.#refreshLineOpacity();
  }

  getOpacity(): number {
    return this.opacity;
  }

  /** Six hexadecimal digits; of all planes, always in the same list. */
  getColorPlane(): string[];
  getColorPlane(plane: PlaneName): string;
  getColorPlane(plane?: PlaneName): string | string[] {
    if (plane !== undefined) {
      const material = this.#colorMaterials[plane];
      if (!material) throw new Error(`Unknown grid id:${plane}`);
      return material.color.getHexString();
    }
    for (const [index, name] of PLANE_NAMES.entries()) this.#planeColorTexts[index] = this.getColorPlane(name);
    return this.#planeColorTexts;
  }

  setColorPlane(color: GridColor, plane: PlaneName): void {
    delete this.#keptColors.planes[plane];
    this.#paintPlane(plane, color);
  }

  getColorGrid(plane: PlaneName): string {
    return this.grids[plane].color1.getHexString();
  }

  setColorGrid(color: GridColor, plane: PlaneName): void {
    delete this.#keptColors.lines[plane];
    this.#paintLines(plane, color);
  }

  keepColors(): void {
    this.#keptColors = { planes: { ...this.planeColors }, lines: { ...this.gridColors } };
  }

  /** Takes back what the theme has painted over since `keepColors`. */
  giveBackColors(): void {
    const { planes, lines } = this.#keptColors;
    for (const plane of PLANE_NAMES) {
      if (planes[plane]) this.setColorPlane(this.matchTheme(planes[plane], plane, 'planes'), plane);
      if (lines[plane]) this.setColorGrid(this.matchTheme(lines[plane], plane, 'lines'), plane);
    }
  }

  /** Gives every plane the colours of the theme, except plane colours that the user chose. */
  updateGridDarkMode(forceLight?: boolean, reset?: boolean): void {
    const dark = this.#isGridDark(forceLight);
    const [palette, other] = dark ? [DARK, LIGHT] : [LIGHT, DARK];
    for (const plane of PLANE_NAMES) {
      const chosen = this.planeColors[plane];
      if (reset || chosen === undefined || asText(chosen) === other.planes[plane]) {
        this.#paintPlane(plane, palette.planes[plane]);
      }
      this.#paintLines(plane, palette.lines[plane]);
    }
    this.rulers.showTheme(dark);
  }

  /** The colour itself, or the theme's own where a record holds the plain colour of the other theme. */
  matchTheme(color: GridColor, plane: PlaneName, part: 'planes' | 'lines'): GridColor {
    const [palette, other] = this.#isGridDark() ? [DARK, LIGHT] : [LIGHT, DARK];
    return asText(color).toLowerCase() === other[part][plane] ? palette[part][plane] : color;
  }

  updateBackgroundDarkMode(): void {
    this.labels.showTheme(this.themeMode === 'dark' && this.applyDarkThemeToBackground);
  }

  updateWorldBoundingBox(): void {
    this.worldBoundingBox.makeEmpty();
    for (const plane of PLANE_NAMES) {
      const grid = this.grids[plane];
      grid.matrixAutoUpdate = true;
      grid.updateWorldMatrix(true, false);
      if (!grid.geometry.boundingBox) grid.geometry.computeBoundingBox();
      if (!grid.geometry.boundingBox) continue;
      this.worldBoundingBox.union(elementBox.copy(grid.geometry.boundingBox).applyMatrix4(grid.matrixWorld));
    }
  }

  updateCenterLinesMaterialResolutions(width: number, height: number): void {
    this.width = width;
    this.height = height;
    for (const plane of PLANE_NAMES) this.centerLines[plane].material.resolution.set(width, height);
  }

  isIntersectionPlane(object: Object3D): boolean {
    return PLANE_NAMES.some((plane) => this.intersectionPlanes[plane] === object);
  }

  getSize(): number {
    return this.size;
  }

  getStep(): number {
    return this.step;
  }

  setLinesVisibility(visible: boolean): void {
    this.linesVisibility = visible;
    this.#refreshVisibility();
  }

  getLinesVisibility(): boolean {
    return this.linesVisibility;
  }

  setColorPlanesVisibility(visible: boolean): void {
    this.colorPlanesVisibility = visible;
    this.#refreshVisibility();
  }

  getColorPlanesVisibility(): boolean {
    return this.colorPlanesVisibility;
  }

  setRulerPlanesVisibility(visible: boolean): void {
    this.rulerPlanesVisibility = visible;
    this.#refreshVisibility();
  }

  getRulerPlanesVisibility(): boolean {
    return this.rulerPlanesVisibility;
  }

  setLabelsVisibility(visible: boolean): void {
    this.labelsVisibility = visible;
    this.#refreshVisibility();
  }

  getLabelsVisibility(): boolean {
    return this.labelsVisibility;
  }

  setPlaneVisibility(visible: boolean, plane: PlaneName): void {
    this.planeVisibility[plane] = visible;
    this.#refreshVisibility();
  }

  getPlaneVisibility(plane: PlaneName): boolean {
    return this.planeVisibility[plane];
  }

  /** Hides the whole grid while a picture is taken. */
  setGridVisibility(visible: boolean): void {
    this.visible = visible && this.#pictureLoaded;
  }

  setThemeMode(mode: string): void {
    this.themeMode = mode;
  }

  getThemeMode(): string {
    return this.themeMode;
  }

  setIsDarkThemeToGrid(applies: boolean): void {
    this.applyDarkThemeToGrid = applies;
  }

  getIsDarkThemeToGrid(): boolean {
    return this.applyDarkThemeToGrid;
  }

  setIsDarkThemeToBackground(applies: boolean): void {
    this.applyDarkThemeToBackground = applies;
  }

  getIsDarkThemeToBackground(): boolean {
    return this.applyDarkThemeToBackground;
  }

  setViewports(amount: number): void {
    this.viewports = amount;
  }

  getViewports(): number {
    return this.viewports;
  }

  setOrientationMode(mode: 'XZY' | 'XYZ'): void {
    this.orientationMode = mode;
  }

  getOrientationMode(): 'XZY' | 'XYZ' {
    return this.orientationMode;
  }

  setPositionCubeMode(mode: string): void {
    this.positionCubeMode = mode;
  }

  getPositionCubeMode(): string {
    return this.positionCubeMode;
  }

  setEnvColor(color: ColorRepresentation): void {
    this.envColor = color;
  }

  getEnvColor(): ColorRepresentation {
    return this.envColor;
  }

  #makeColorMaterial(plane: PlaneName): MeshBasicMaterial {
    return new MeshBasicMaterial({
      color: this.colors[plane],
      side: DoubleSide,
      depthWrite: false,
      transparent: true,
      opacity: 0.6,
      polygonOffset: true,
      polygonOffsetFactor: 1,
      polygonOffsetUnits: 2,
    });
  }

  #isGridDark(forceLight?: boolean): boolean {
    return this.applyDarkThemeToGrid && this.themeMode === 'dark' && forceLight !== true;
  }

  #placePlanes(auxiliaryScale: number): void {
    const half = this.offset;
    this.gridOffsets.XY.set(0, half, -half);
    this.gridOffsets.YZ.set(-half, half, 0);
    this.gridOffsets.XZ.set(0, 0, 0);
    const scale = this.size / PLANE_EDGE;
    for (const plane of PLANE_NAMES) {
      this.#replaceLines(plane);
      this.directionPlanes[plane].rotation.set(...PLANE_ROTATIONS[plane]);
      this.directionPlanes[plane].position.copy(this.gridOffsets[plane]);
      this.#followDirectionPlane(plane);
      this.colorPlanes[plane].scale.setScalar(scale);
      this.intersectionPlanes[plane].scale.setScalar(scale);
      this.auxIntersectionPlanes[plane].scale.setScalar(auxiliaryScale);
    }
  }

  /** Lines that fit stay, and new ones take over the materials: shaders compiled anew would hold up the page. */
  #replaceLines(plane: PlaneName): void {
    const [grid, centerLines] = [this.grids[plane], this.centerLines[plane]];
    if (grid.parent === this && grid.size === this.size && grid.step === this.step) return;
    this.remove(grid, centerLines);
    grid.geometry.dispose();
    centerLines.geometry.dispose();
    this.grids[plane] = Object.assign(new GridHelper1(this.size, this.step), { material: grid.material });
    this.centerLines[plane] = Object.assign(new GridCenterLines1(this.size), { material: centerLines.material });
    this.centerLines[plane].tint(...LINE_AXES[plane]);
    const color = this.gridColors[plane];
    if (color !== undefined) this.#paintLines(plane, color);
    this.add(this.grids[plane], this.centerLines[plane]);
  }

  #paintPlane(plane: PlaneName, color: GridColor): void {
    this.planeColors[plane] = color;
    this.#colorMaterials[plane].color.set(color);
  }

  #paintLines(plane: PlaneName, color: GridColor): void {
    this.gridColors[plane] = color;
    this.grids[plane].setColors(color, color);
    this.centerLines[plane].material.color.set(color);
  }

  #facesAway(plane: 'XY' | 'YZ'): boolean {
    planeNormal.set(0, 0, 1).applyQuaternion(this.directionPlanes[plane].quaternion);
    return viewDirection.dot(planeNormal) >= 0;
  }

  #flipWall(plane: 'XY' | 'YZ', axis: 'x' | 'z'): void {
    const half = this.offset;
    const otherSide = (value: number) => (value === half ? -half : half);
    const direction = this.directionPlanes[plane];
    direction.rotation.y = (direction.rotation.y + PI) % (2 * PI);
    direction.position[axis] = otherSide(direction.position[axis]);
    this.#followDirectionPlane(plane);
    this.rulers.followWall(plane, axis, otherSide);
    // The pointer may ask for what is on a wall before the next frame.
    this.updateMatrixWorld();
  }

  #followDirectionPlane(plane: PlaneName): void {
    const direction = this.directionPlanes[plane];
    const followers = [
      this.grids[plane],
      this.centerLines[plane],
      this.colorPlanes[plane],
      this.intersectionPlanes[plane],
      this.auxIntersectionPlanes[plane],
    ];
    for (const follower of followers) {
      follower.quaternion.copy(direction.quaternion);
      follower.position.copy(direction.position);
    }
  }

  #refreshLineOpacity(): void {
    const opacity = this.opacityFromCameraDistance * this.opacity;
    for (const plane of PLANE_NAMES) {
      this.grids[plane].material.opacity = opacity;
      this.centerLines[plane].material.opacity = opacity * this.centerLineOpacityFactor;
    }
  }

  #growAuxiliaryPlanes(camera: ViewCamera): void {
    const widthPerDistance = 2 * Math.tan(MathUtils.degToRad(camera.fov) / 2) * camera.cameraP.aspect;
    for (const plane of PLANE_NAMES) {
      const auxiliary = this.auxIntersectionPlanes[plane];
      const own = this.intersectionPlanes[plane].scale;
      const seen = widthPerDistance * camera.position.distanceTo(planePosition.copy(auxiliary.position));
      if (seen < PLANE_EDGE * own.x) auxiliary.scale.copy(own);
      else auxiliary.scale.set(seen / PLANE_EDGE, seen / PLANE_EDGE, 1);
    }
  }

  /** An element shows when its plane's switch and its own are both on. */
  #refreshVisibility(): void {
    for (const plane of PLANE_NAMES) {
      const shown = this.planeVisibility[plane];
      this.grids[plane].visible = shown && this.linesVisibility;
      this.centerLines[plane].visible = shown && this.linesVisibility;
      this.colorPlanes[plane].visible = shown && this.colorPlanesVisibility;
    }
    this.rulers.show((plane) => this.planeVisibility[plane] && this.rulerPlanesVisibility);
    this.labels.visible = this.planeVisibility.XZ && this.labelsVisibility;
  }
}

THREEkv.GridXYZ3 = GridXYZ3;
