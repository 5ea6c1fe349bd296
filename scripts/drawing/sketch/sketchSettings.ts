import type { DrawingSnapSettings, DrawingSymmetrySettings } from '../../../kernel/drawing/contracts';
import { HeldSettings } from '../../tools/heldSettings';

export type SketchValues = {
  autoPrecision: boolean;
  decimalPrecision: number;
  autoAnglePrecision: boolean;
  anglePrecision: number;
  overrideStepSize: boolean;
  snapToActiveProfile: boolean;
  snapToAllProfiles: boolean;
  snapToObjects: boolean;
  snapToGridVertices: boolean;
  /** While drawing on objects. */
  onObjectSnapToActiveProfile: boolean;
  onObjectSnapToObjects: boolean;
  symmetry: boolean;
  symmetryAxis: DrawingSymmetrySettings['symmetryAxis'];
};

const DEFAULTS: SketchValues = {
  autoPrecision: false,
  decimalPrecision: 10,
  autoAnglePrecision: false,
  anglePrecision: 15,
  overrideStepSize: false,
  snapToActiveProfile: true,
  snapToAllProfiles: true,
  snapToObjects: true,
  snapToGridVertices: false,
  onObjectSnapToActiveProfile: true,
  onObjectSnapToObjects: true,
  symmetry: false,
  symmetryAxis: 'x',
};

const STEP_LIMITS = { min: 1, max: 1500, decimals: 1, isLength: true, inchDecimals: 2 };

/** How points are snapped, stepped and mirrored, in every mode and for as long as the page lives. */
export class SketchSettings extends HeldSettings<SketchValues> {
  constructor() {
    super(DEFAULTS, { anglePrecision: { min: 1, max: 360, unit: '°' } });
    // Steps of lessons call them so on every surface, and the panel lights what bears the name.
    Object.assign(this.fields.onObjectSnapToActiveProfile, { name: 'snapToActiveProfile' });
    Object.assign(this.fields.onObjectSnapToObjects, { name: 'snapToObjects' });
  }

  /** Lengths show in the units of the workspace. */
  refreshUnits(): void {
    this.setLimits({ decimalPrecision: STEP_LIMITS });
  }

  collectSnapSettings(isOnObject: boolean): DrawingSnapSettings {
    const values = this.read();
    return {
      autoPrecision: values.autoPrecision,
      decimalPrecision: values.decimalPrecision,
      autoAnglePrecision: values.autoAnglePrecision,
      anglePrecision: values.anglePrecision,
      overrideStepSize: values.overrideStepSize,
      snapToActiveProfile: isOnObject ? values.onObjectSnapToActiveProfile : values.snapToActiveProfile,
      snapToAllProfiles: !isOnObject && values.snapToAllProfiles,
      snapToObjects: isOnObject ? values.onObjectSnapToObjects : values.snapToObjects,
      snapToGridVertices: !isOnObject && values.snapToGridVertices,
    };
  }

  collectSymmetrySettings(): DrawingSymmetrySettings {
    const { symmetry, symmetryAxis } = this.read();
    return { symmetry, symmetryAxis };
  }
}
