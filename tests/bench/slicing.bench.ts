import { describe } from 'vitest';
import { BuildVolume } from '../../platform/slicing-engine/buildVolume';
import { CheckedPrint } from '../../platform/slicing-engine/checkedPrint';
import { PrintSettings } from '../../platform/slicing-engine/printSettings';
import { bytesOf } from '../../platform/slicing-engine/schema';
import { readCorners, writeMeshFiles } from '../../platform/slicing-engine/solids';
import { EvaluatorSettingType } from '../../slicer/settings/settingsEvaluator';
import { box, evaluated, PLAIN_PRINTER, settingTexts, trialPrint, trianglesOf } from '../../tools/slicer/trialPrint';
import { bench } from './figures';
import { aimAtMillion, MODEL_SIZES, makeTriangleSoup } from './models';

for (const size of MODEL_SIZES) {
  describe(`slicing a 60 mm ball of ${size} triangles`, () => {
    const ball = trianglesOf(makeTriangleSoup(size).scale(1.5, 1.5, 1.5).translate(0, 0, 30));
    bench('the whole run', () => trialPrint([ball], PLAIN_PRINTER), { aim: aimAtMillion(size, 15_000) });
    bench('its mesh files', () => writeMeshFiles([{ corners: readCorners(bytesOf(ball)), settings: {} }]), {
      aim: aimAtMillion(size, 2000),
    });
  });
}

describe('around the engine', async () => {
  const { gcode } = await trialPrint([box(60, 60, 10)], { ...PLAIN_PRINTER, infill_pattern: 'gyroid' });
  const layers = gcode.slice(gcode.indexOf(';LAYER:'), gcode.lastIndexOf(';LAYER:'));
  const large = new TextEncoder().encode(`G92 E0\n${layers}`.repeat(Math.ceil(100e6 / layers.length)));
  const settings = new PrintSettings(settingTexts(PLAIN_PRINTER));
  bench('reading 100 MB of G-code', () => new CheckedPrint(large, settings, new BuildVolume(settings)));

  const evaluator = evaluated(PLAIN_PRINTER);
  bench('another layer height', () => evaluator.setValue('layer_height', EvaluatorSettingType.Value, Math.random()), {
    aim: 2,
  });
});
