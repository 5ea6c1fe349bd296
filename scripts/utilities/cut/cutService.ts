import type { Mesh, Profile } from '../../../kernel/geometry/contracts';
import { rebuildFromTopology } from '../../../kernel/geometry/drawn/completion';
import { Geometry } from '../../../kernel/geometry/geometry';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { cutUsingProfile } from '../../../kernel/profile/cut/cutUsingProfile';
import { createRawProfileGeometry } from '../../../kernel/profile/rawProfile';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import type { ToolImplementation } from '../../tools/toolImplementation';
import { performGated } from '../../tools/tutorialGate';
import { takeQuickStep, worksAtOnce } from '../quickStep';

/** Presses a sketch into the faces of a solid that it lies on. */
interface CutService extends ToolImplementation {
  cut(): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    cutService: CutService;
  }
}

async function press(profile: Profile, mesh: Mesh): Promise<boolean> {
  const isDone = await takeQuickStep({
    toolName: text('tools/utilities/cut/name'),
    action: 'cut',
    objects: [mesh],
    dropsDimensions: true,
    async change(_operation, progress) {
      const cut = new Geometry();
      if (!(await cutUsingProfile(mesh, profile, createRawProfileGeometry(profile.geometry), cut, progress))) {
        if (!progress.aborting) warn('tools/utilities/cutNoIntersection');
        return undefined;
      }
      await rebuildFromTopology(cut, mesh.getMaterialParameters());
      mesh.geometry = cut;
      Services.threejsService.deselectObject(profile);
      return [];
    },
  });
  if (!isDone) return false;
  Services.notificationsManager.success(text('tools/utilities/cutSuccess'));
  return true;
}

async function cut(): Promise<void> {
  const { threejsService, toolsAPI, hotKeysService } = Services;
  if (toolsAPI.complexTransform.chosenAndActive()) return warn('messages/otherComplexActionInProgress');
  const selected = [...threejsService.getSelectedObjects()];
  if (selected.length === 0) return warn('messages/noSelectedObject');
  const mesh = selected.find(isMesh);
  const profile = selected.find((object): object is Profile => !isMesh(object));
  if (selected.length !== 2 || !mesh || !profile) return warn('messages/selectObjectAndProfile');
  await performGated({
    isExpected: () => true,
    perform: () => press(profile, mesh),
    report(player, isDone) {
      if (isDone) player.validateToolActivation('cut');
    },
    record(recorder, isDone) {
      const key = hotKeysService.getHotkeyTextById('cut');
      if (isDone) recorder.recordToolActivation('cut', 'utilities', 'Cut With Profile', 'Modify', key, 'editObject');
    },
  });
}

Services.addFactory('cutService', (): CutService => ({ cut, ...worksAtOnce(cut) }));
