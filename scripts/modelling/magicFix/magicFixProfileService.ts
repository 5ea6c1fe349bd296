import { Vector3 } from 'three';
import { centerObject } from '../../../kernel/mesh/placement/baking';
import { closeGaps, type GapLimits } from '../../../kernel/profile/editing/gapClosing';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import {
  type Computation,
  createExplicitSaveTool,
  type ExplicitSaveTool,
  type ToolResult,
} from '../../tools/explicitSaveTool';
import { HeldSettings } from '../../tools/heldSettings';
import { saveOrDiscardTool } from '../../tools/toolPanel';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { recordToolUse } from '../../tools/tutorialSettings';
import { hasParts } from '../csg/groupParts';

declare module '../../core/services' {
  interface ServiceMap {
    /** Magic Fix for a sketch: joins open ends that continue each other. */
    magicFixProfileService: ExplicitSaveTool<GapLimits>;
  }
}

const DEFAULTS: GapLimits = { distance: 10, angle: 10 };

function compute({ targets: [{ object, original }], settings }: Computation<GapLimits>): ToolResult {
  if (original.isMesh()) throw new Error(`"${object.name}" is no sketch.`);
  const geometry = original.topologyClone();
  closeGaps(original, geometry, settings);
  return {
    change() {
      object.geometry = geometry;
    },
  };
}

Services.addFactory('magicFixProfileService', () => {
  const settings = new HeldSettings(DEFAULTS, { angle: { min: 0, max: 90, unit: '°' } });
  return createExplicitSaveTool<GapLimits>({
    settings,
    bakes: true,
    renderingMode: 'combined',
    compute,
    createPanel: (members, { tool }) => ({
      ...members,
      ...settings.fields,
      isProfile: true,
      closeCallback: () => saveOrDiscardTool(tool),
    }),
    texts: { progress: 'messages/magicFix/processingProfile' },
    opened({ targets: [{ object, original }] }) {
      if (isTutorialAtWork()) settings.reset();
      original.computeBoundingBox();
      const size = original.boundingBox?.getSize(new Vector3()) ?? new Vector3();
      // The distance of the last use stays, also on a sketch that is too small for it.
      const max = Math.max(Math.max(size.x, size.y, size.z) / 2, settings.read().distance);
      settings.setLimits({ distance: { min: 0, max, decimals: 2, isLength: true } });
      if (hasParts(object)) warn('messages/groupsWillBeLost');
    },
    completing: (_undoUsage, { targets: [{ object }] }) => centerObject(object),
    completed: ({ tool }) =>
      recordToolUse(tool, { category: 'editObject', values: settings.read(), defaults: DEFAULTS }),
  });
});
