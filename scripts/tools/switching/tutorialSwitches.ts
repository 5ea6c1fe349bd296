import type { TutorialSwitches } from '../toolsAPI';
import type { ToolFramework, TutorialFlags } from './toolFramework';

export const createTutorialFlags = (): TutorialFlags => ({
  playing: false,
  recording: false,
  activeStepType: 'none',
  expectedToolId: '',
  expectedPauseToolId: '',
  forceHighlightedToolId: '',
  expectedNonToolFeatureId: '',
});

/** What the tutorial player and recorder tell the tools. */
export function createTutorialSwitches({ tutorial }: ToolFramework): TutorialSwitches {
  const set =
    <Name extends keyof TutorialFlags>(name: Name) =>
    (value: TutorialFlags[Name]) => {
      tutorial[name] = value;
    };
  return {
    setTutorialMode: set('playing'),
    isTutorialMode: () => tutorial.playing,
    setTutorialRecordingMode: set('recording'),
    isTutorialRecordingMode: () => tutorial.recording,
    setActiveStepType: set('activeStepType'),
    getActiveStepType: () => tutorial.activeStepType,
    setExpectedByTutorialToolId: set('expectedToolId'),
    getExpectedByTutorialToolId: () => tutorial.expectedToolId,
    setExpectedByTutorialToolPauseId: set('expectedPauseToolId'),
    getExpectedByTutorialToolPauseId: () => tutorial.expectedPauseToolId,
    setForceHighlightedByTutorialToolId: set('forceHighlightedToolId'),
    getForceHighlightedByTutorialToolId: () => tutorial.forceHighlightedToolId,
    setExpectedByTutorialNonToolFeatureId: set('expectedNonToolFeatureId'),
    getExpectedByTutorialNonToolFeatureId: () => tutorial.expectedNonToolFeatureId,
    isToolBlockedByTutorial: (tool) => tutorial.playing && !tool.isAllowedByTutorial(),
    isToolPauseBlockedByTutorial: (tool) => tutorial.playing && !tool.isPauseAllowedByTutorial(),
    isToolForceHighlightedByTutorial: (tool) => tool.isToolForceHighlightedByTutorial(),
  };
}
