/*
 * Ties the tool's settings, task and panel to the shared explicit-save tool. On opening, the
 * selection becomes a task and the settings get their starting values; the panel is then built
 * from that task, and each computation finds the plane, builds the preview from settings and
 * picked places, and shows the plane. Completion records the session for a tutorial if one is
 * being recorded. The settings outlive a session, while task and panel are dropped on closing.
 */
import { Services } from '../../core/services';
import {
  type Computation,
  createExplicitSaveTool,
  type ExplicitSaveTool,
  type ToolResult,
  type ToolSession,
} from '../../tools/explicitSaveTool';
import { isTutorialAtWork, listSelectedInTutorialOrder } from '../../tools/tutorialGate';
import { describeStart } from '../../tools/tutorialSettings';
import { FollowPathPanel } from './followPathPanel';
import { type FollowPathTask, findTask } from './followPathTask';
import { findPlane } from './movedObject';
import { buildFollowPathPreview } from './placements';
import { DEFAULTS, type FollowPathSettings, fitSpacing, listTaughtValues, makeSettings } from './settings';

interface FollowPathService extends ExplicitSaveTool<FollowPathSettings> {
  setFollowPathOrigin(): void;
  followPathDrawPlane(): void;
  invokeMouseClickFromTutorialAutoPlaying(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    /** Copies an object along a sketch, bends it along that, or sweeps a sketch along another. */
    followPathService: FollowPathService;
  }
}

Services.addFactory('followPathService', (): FollowPathService => {
  const settings = makeSettings();
  let task: FollowPathTask | undefined;
  let panel: FollowPathPanel | undefined;
  let defaults = DEFAULTS;

  async function compute({
    settings: values,
    progress,
  }: Computation<FollowPathSettings>): Promise<ToolResult | undefined> {
    if (!task || !panel) return undefined;
    const { moved, paths } = task;
    const { picked } = panel;
    const plane = findPlane(moved, values.direction, picked);
    const result = await buildFollowPathPreview({ moved, paths, settings: values, picked, plane, progress });
    panel.showPlane(plane);
    return result;
  }

  function record({ tool }: ToolSession<FollowPathSettings>): void {
    const { tutorialRecordService: recorder } = Services;
    if (!task || !panel || !recorder.getTutorialRecordingStatus()) return;
    const values = listTaughtValues(settings.read(), defaults);
    const { picked, planePoints } = panel;
    // Plane points survive a later change of direction, so they are passed on only while 'Custom
    // Plane' is still chosen. The step kind looks at their mere existence.
    recorder.recordFollowPathChanges(
      ...describeStart(tool),
      picked.origin || planePoints ? 'objectCreate' : 'copyObjects',
      values,
      defaults,
      sources,
      picked.origin,
      values.direction === 'Custom Plane' ? planePoints : undefined,
    );
  }

  // The uuids in the order of the targets, the same order in which findTask tells the moved object
  // from the path.
  let sources: string[] = [];
  const service = createExplicitSaveTool<FollowPathSettings>({
    objects: () =>
      isTutorialAtWork()
        ? Services.tutorialService.getSortedForFollowPathSelectedObjects()
        : listSelectedInTutorialOrder(),
    bakes: true,
    settings,
    compute,
    createPanel(members, session) {
      if (!task) return members;
      // Gives the borrowed preview helper back before the new panel's constructor borrows it.
      panel?.close();
      panel = new FollowPathPanel(members, session, settings, task);
      return panel.model;
    },
    tutorial: { mark: (expected) => panel?.markForTutorial(expected) },
    texts: {
      progress: 'messages/followPath/processing',
      applying: 'messages/followPath/finalizing',
      applyFailure: 'messages/followPath/finalizeFailed',
      noResult: 'tools/toolkit/followPath/empty',
    },
    opened({ targets }) {
      const objects = targets.map(({ object }) => object);
      sources = objects.map(({ uuid }) => uuid);
      task = findTask(objects);
      // Has to come before fitSpacing, which is handed these settings; a tutorial then starts from
      // the same values each time.
      if (isTutorialAtWork()) settings.reset();
      defaults = { ...DEFAULTS, spacing: fitSpacing(settings, task.shortest) };
      const { mode, direction, spacing } = defaults;
      const merges = task.paths.length > 1 && settings.read().mergeAllObjects;
      // Mode, direction and spacing start anew with each opening, and the other settings keep
      // their last values. Merging survives only where there is more than one path to merge.
      settings.write({ mode, direction, spacing, mergeAllObjects: merges });
    },
    completed: record,
    closed() {
      panel?.close();
      panel = undefined;
      task = undefined;
    },
  });

  return {
    ...service,
    // Without an open panel these three calls do nothing.
    setFollowPathOrigin: () => panel?.pickOrigin(),
    followPathDrawPlane: () => panel?.drawPlane(),
    invokeMouseClickFromTutorialAutoPlaying: () => panel?.clickTaughtPoint(),
  };
});
