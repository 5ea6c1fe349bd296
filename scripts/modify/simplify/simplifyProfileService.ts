import { Services } from '../../core/services';
import type { ExplicitSaveTool } from '../../tools/explicitSaveTool';
import { createSketchTool, type SketchSettings, setWorkerFolder } from '../changedSketches';
import { findLargestMove, LABELS } from './simplifyMeshService';

declare module '../../core/services' {
  interface ServiceMap {
    /** Simplify for sketches: leaves out points. */
    simplifyProfileService: ExplicitSaveTool<SketchSettings>;
  }
}

/** The share of the points that one step of the intensity takes away. */
const SHARE_PER_STEP = 0.16;

Services.addFactory('simplifyProfileService', () => {
  setWorkerFolder();
  return createSketchTool({
    run(client, lines, smoothness) {
      const intensity = Math.abs(smoothness);
      const target = 1 - SHARE_PER_STEP * intensity;
      return client.simplify({ ...lines, target, largest_move: findLargestMove(intensity) });
    },
    tidies: true,
    progress: 'messages/simplify/processing',
    success: 'tools/toolkit/simplifyShape/success',
    shortfall: 'simplify/pointShortfall',
    labels: LABELS,
  });
});
