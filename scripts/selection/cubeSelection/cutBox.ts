import { type LengthUnit, type Units, unitOf } from '../../../kernel/base/units';
import { Services } from '../../core/services';
import type { ParameterValues } from '../../tutorials/tutorialModeService';
import { BoxScale, type Sides, type SideUnit } from './boxScale';

/** Along x, y and z. */
export const RANGES = ['cubeLeftRight', 'cubeTopBottom', 'cubeFrontBack'] as const;
type RangeName = (typeof RANGES)[number];

/** Everything that a stroke keeps. */
export interface CubeSettings extends Record<RangeName, Sides> {
  exactSelection: boolean;
  transparency: boolean;
  units: 'size' | 'percentage';
  /** In which the sides are while they are lengths. */
  lengthUnit: Units;
}

/** How tutorials name the low and the high side of each range; stored ones have `back` and `front` crossed. */
const TUTORIAL_SIDES = [
  ['left', 'right'],
  ['bottom', 'top'],
  ['back', 'front'],
] as const;

/** The adjustable box: its settings, and the offsets of the selection box that follow from them. */
export class CutBox {
  settings: CubeSettings;
  readonly #extents = Services.mainService.getSurroundingBox().size().toArray();

  /** Around the whole of what the selection box holds now. */
  constructor() {
    const lengthUnit = Services.mainService.getUnits();
    const [cubeLeftRight, cubeTopBottom, cubeFrontBack] = this.#scalesFor(lengthUnit).map((scale) =>
      scale.fromOffsets(0, 0),
    );
    this.settings = {
      cubeLeftRight,
      cubeTopBottom,
      cubeFrontBack,
      exactSelection: true,
      transparency: true,
      units: 'size',
      lengthUnit,
    };
  }

  get unit(): SideUnit {
    return sideUnitOf(this.settings);
  }

  /** Tutorials take percent as they are. */
  get #lengthUnit(): LengthUnit {
    return unitOf(this.unit === 'percent' ? 'mm' : this.unit);
  }

  get scales(): BoxScale[] {
    return this.#scalesFor(this.unit);
  }

  setUnits(units: CubeSettings['units']): void {
    this.take(this.settings, units);
  }

  /** The values are converted into the given units, and lengths into those of the workspace. */
  take(settings: CubeSettings, units = this.settings.units): void {
    this.settings = { ...structuredClone(settings), units, lengthUnit: Services.mainService.getUnits() };
    if (this.unit === sideUnitOf(settings)) return;
    const [from, to] = [this.#scalesFor(sideUnitOf(settings)), this.scales];
    for (const [axis, name] of RANGES.entries()) this.settings[name] = to[axis].convert(settings[name], from[axis]);
  }

  setSides(name: RangeName, { low, high }: Sides): void {
    const { limit } = this.scales[RANGES.indexOf(name)];
    const [one, other] = [low, high].map((value) => Math.min(Math.max(Number(value) || 0, 0), limit));
    this.settings[name] = { low: Math.min(one, other), high: Math.max(one, other) };
  }

  /** After a handle was dragged; the sides that it has left alone keep their values. */
  readOffsets(): void {
    const { offsets } = Services.mainService.getSurroundingBox();
    for (const [axis, scale] of this.scales.entries()) {
      const sides = this.settings[RANGES[axis]];
      const [low, high] = offsets.slice(axis * 2);
      const [lowBefore, highBefore] = scale.toOffsets(sides);
      const dragged = scale.fromOffsets(low, high);
      this.setSides(RANGES[axis], {
        low: low === lowBefore ? sides.low : dragged.low,
        high: high === highBefore ? sides.high : dragged.high,
      });
    }
  }

  writeOffsets(): void {
    const { offsets, innerBox } = Services.mainService.getSurroundingBox();
    for (const [axis, scale] of this.scales.entries())
      offsets.splice(axis * 2, 2, ...scale.toOffsets(this.settings[RANGES[axis]]));
    innerBox.update();
  }

  /** Lengths are millimetres there. */
  readForTutorial(): ParameterValues {
    const { units, exactSelection, transparency } = this.settings;
    const round = (value: number) => Math.round(this.#lengthUnit.toMillimetres(value) * 100) / 100;
    const sides = TUTORIAL_SIDES.flatMap(([lowName, highName], axis) => {
      const { low, high } = this.settings[RANGES[axis]];
      return [
        [lowName, round(low)],
        [highName, round(high)],
      ];
    });
    return { units, ...Object.fromEntries(sides), exactSelection, transparency };
  }

  writeFromTutorial(values: ParameterValues): void {
    const { units, exactSelection, transparency } = values;
    if (units === 'size' || units === 'percentage') this.setUnits(units);
    if (typeof exactSelection === 'boolean') this.settings.exactSelection = exactSelection;
    if (typeof transparency === 'boolean') this.settings.transparency = transparency;
    const read = (name: string, present: number) =>
      name in values ? this.#lengthUnit.toShown(Number(values[name])) : present;
    for (const [axis, [lowName, highName]] of TUTORIAL_SIDES.entries()) {
      const { low, high } = this.settings[RANGES[axis]];
      this.setSides(RANGES[axis], { low: read(lowName, low), high: read(highName, high) });
    }
  }

  #scalesFor(unit: SideUnit): BoxScale[] {
    return this.#extents.map((extent) => new BoxScale(extent, unit));
  }
}

const sideUnitOf = ({ units, lengthUnit }: CubeSettings): SideUnit => (units === 'percentage' ? 'percent' : lengthUnit);
