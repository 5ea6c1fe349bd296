import { Services } from '../../core/services';
import type { ExplicitSaveTool } from '../../tools/explicitSaveTool';
import { createSketchTool, type SketchSettings, setWorkerFolder } from '../changedSketches';
import { LABELS } from './simplifyMeshService';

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
    run: (client, lines, intensity) => client.simplify({ ...lines, target: 1 - SHARE_PER_STEP * Math.abs(intensity) }),
    tidies: true,
    progress: 'messages/simplify/processing',
    success: 'tools/toolkit/simplifyShape/success',
    labels: LABELS,
  });
});
