import { Services } from '../../core/services';
import type { ExplicitSaveTool } from '../../tools/explicitSaveTool';
import { createSketchTool, type SketchSettings, setWorkerFolder } from '../changedSketches';

declare module '../../core/services' {
  interface ServiceMap {
    /** Round Corners for sketches. */
    subdivisionProfileService: ExplicitSaveTool<SketchSettings>;
  }
}

Services.addFactory('subdivisionProfileService', () => {
  setWorkerFolder();
  return createSketchTool({
    run: (client, lines, steps) => client.subdivision({ ...lines, steps }),
    tidies: false,
    isCentered: true,
    progress: 'messages/roundObject/processing',
    success: 'tools/toolkit/roundCorners/success',
  });
});
