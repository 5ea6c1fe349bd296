import type { DrawingSymmetrySettings } from '../../../kernel/drawing/contracts';
import { HeldSettings } from '../../tools/heldSettings';
import type { FreehandSettings } from '../engine/freehandEngine';

export type FreehandValues = {
  top: boolean;
  bottom: boolean;
  polygons: boolean;
  holes: boolean;
  height: number;
  snapToActiveProfile: boolean;
  snapToGridVertices: boolean;
  overrideStepSize: boolean;
  autoPrecision: boolean;
  decimalPrecision: number;
  autoAnglePrecision: boolean;
  anglePrecision: number;
  symmetry: boolean;
  symmetryAxis: DrawingSymmetrySettings['symmetryAxis'];
};

/** What each drawing begins with. */
const FILL = { top: true, bottom: true, polygons: false, holes: false, height: 20 };
const SYMMETRY = { symmetry: false, symmetryAxis: 'x' } as const;
const SNAPPING = {
  snapToActiveProfile: true,
  snapToGridVertices: false,
  overrideStepSize: false,
  autoPrecision: false,
  decimalPrecision: 10,
  autoAnglePrecision: false,
  anglePrecision: 15,
};

/** Lengths are millimetres here, whatever the panel shows. */
export class HeldFreehandSettings extends HeldSettings<FreehandValues> {
  constructor() {
    super({ ...FILL, ...SNAPPING, ...SYMMETRY }, { anglePrecision: { min: 1, max: 360, unit: '°' } });
  }

  refreshUnits(): void {
    const length = { isLength: true, inchDecimals: 2 };
    this.setLimits({
      height: { min: 0, max: 100, decimals: 2, ...length },
      decimalPrecision: { min: 1, max: 1500, decimals: 1, ...length },
    });
  }

  /** Snapping stays as the user has set it. */
  resetDrawing(): void {
    this.write({ ...FILL, ...SYMMETRY });
  }

  resetSnapping(): void {
    this.write(SNAPPING);
  }

  collect(): FreehandSettings {
    const { top, bottom, polygons, holes, height, symmetry, symmetryAxis, ...snapping } = this.read();
    return {
      fill: { height, holes, fill: { top, bottom }, surfaceFill: { polygons } },
      snap: { ...snapping, snapToAllProfiles: false, snapToObjects: false },
      symmetry: { symmetry, symmetryAxis },
    };
  }
}
