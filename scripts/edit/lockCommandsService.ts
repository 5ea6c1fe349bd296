import { Services } from '../core/services';
import { isAskedByTutorial, pressButton } from './tutorialButton';

interface LockCommandsService {
  lockSelectedObjects(): Promise<void>;
  isLockHighlightedByTutorial(): boolean;
}

declare module '../core/services' {
  interface ServiceMap {
    lockCommandsService: LockCommandsService;
  }
}

const LOCK = {
  id: 'lockSelected',
  name: 'Lock',
  action: 'Lock',
  purpose: 'lock selected objects',
  category: 'lockObjects',
};

Services.addFactory('lockCommandsService', () => ({
  lockSelectedObjects: async () => pressButton(LOCK, () => Services.threejsService.lockSelectedObjects()),
  isLockHighlightedByTutorial: () => isAskedByTutorial(LOCK.id),
}));
