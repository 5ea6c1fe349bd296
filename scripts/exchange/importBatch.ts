import type { SceneObject } from '../../kernel/geometry/contracts';
import type { LongOperationState } from '../ui/longOperationState';

/** What one choice of files, or one drop, brings into the project. */
export interface ImportBatch {
  /** From drawings and foreign files: they are centred and turned as they are placed. */
  converted: SceneObject[];
  /** From project files: they keep the place that is stored with them. */
  stored: SceneObject[];
  /** Its `aborting` asks the batch to stop. */
  progress: LongOperationState;
  /** How the user came here, for the usage report. */
  approach: unknown;
}
