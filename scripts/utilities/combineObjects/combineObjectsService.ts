import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { createExplicitSaveTool, type ExplicitSaveTool } from '../../tools/explicitSaveTool';
import { HeldSettings } from '../../tools/heldSettings';
import { recordToolUse } from '../../tools/tutorialSettings';
import { isAble, isHighlighted, MERGE, runCommand, UNION } from './combineCommands';
import { COMBINE_DEFAULTS, type Combination, type CombineSettings, combine } from './combining';

/** Makes one object of several: a group of parts, one welded surface, or their boolean union. */
interface CombineObjectsService extends ExplicitSaveTool<CombineSettings> {
  /** These two work at once, without the panel. */
  union(): Promise<void>;
  merge(): Promise<void>;
  isAbleToUnion(): boolean;
  isAbleToMerge(): boolean;
  isUnionHighlightedByTutorial(): boolean;
  isMergeHighlightedByTutorial(): boolean;
}

declare module '../../core/services' {
  interface ServiceMap {
    combineObjectsService: CombineObjectsService;
  }
}

function recordForTutorial(settings: CombineSettings): CombineSettings {
  return settings.method === 'merge' ? settings : { ...COMBINE_DEFAULTS, method: settings.method };
}

Services.addFactory('combineObjectsService', (): CombineObjectsService => {
  const settings = new HeldSettings(COMBINE_DEFAULTS);
  let combination: Combination | undefined;
  const tool = createExplicitSaveTool<CombineSettings>({
    settings,
    previews: 'never',
    async compute({ targets, settings: now, progress }) {
      combination = await combine(
        targets.map(({ object }) => object),
        now,
        progress,
      );
      return combination;
    },
    createPanel: (members, { targets: [{ object }] }) => ({
      ...members,
      ...settings.fields,
      areProfilesSelected: !isMesh(object),
    }),
    texts: {
      progress: 'messages/processingByTool',
      applying: 'messages/processingByTool',
      cancel: 'messages/booleanOperations/cancel',
    },
    opened({ targets: [{ object }] }) {
      settings.reset();
      const methods = isMesh(object) ? (['group', 'merge', 'union'] as const) : (['group', 'merge'] as const);
      settings.setChoices(
        'method',
        methods.map((method) => [method, text(`combineObjects/${method}`)]),
      );
    },
    mayApply() {
      const { tutorialRecordService: recorder } = Services;
      if (recorder.getTutorialRecordingStatus()) recorder.registerSelectionChangeIfNeeded();
      return true;
    },
    completed({ tool, targets }) {
      for (const { object } of targets) if (object.parent) object.updateDimensions();
      combination?.tell();
      Services.eventManagerService.animationsAmountChanged();
      Services.eventManagerService.objectTransformationCompleted();
      recordToolUse(tool, {
        category: 'combineObjects',
        values: recordForTutorial(settings.read()),
        defaults: COMBINE_DEFAULTS,
      });
      const { tutorialRecordService: recorder } = Services;
      if (recorder.getTutorialRecordingStatus()) recorder.refreshCurrentSelectionMap();
    },
    closed() {
      combination = undefined;
    },
  });
  return {
    ...tool,
    union: () => runCommand(UNION),
    merge: () => runCommand(MERGE),
    isAbleToUnion: () => isAble(UNION),
    isAbleToMerge: () => isAble(MERGE),
    isUnionHighlightedByTutorial: () => isHighlighted(UNION),
    isMergeHighlightedByTutorial: () => isHighlighted(MERGE),
  };
});
