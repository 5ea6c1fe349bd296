import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';

/** The picked parts of one object. */
interface PendingParts {
  selectParts(object: SceneObject, partIds: readonly number[]): void;
  deselectPartsByIds(partIds: readonly number[]): void;
}

declare module '../core/services' {
  interface ServiceMap {
    partSelectionService: PendingParts;
  }
}

Services.addFactory('partSelectionService', () => ({ selectParts: () => {}, deselectPartsByIds: () => {} }));
