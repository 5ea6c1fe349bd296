import type { DetailSettings, SnapSettings } from '../../../kernel/details/contracts';
import { Services } from '../../core/services';
import type { ToolBackup } from '../../tools/toolBackup';
import type { DetailSnapshot } from './detailSnapshots';
import { DetailsSession } from './detailsSession';

/** The engine of the Add Details tool. Without an open tool its operations do nothing. */
export interface AddDetailsService {
  activate(backup: ToolBackup): void;
  /** The change that is under way has ended. */
  settled(): Promise<unknown>;
  deactivate(): void;
  setParameters(values: Partial<DetailSettings>): void;
  setSnapSettings(values: SnapSettings): void;
  makeUndoRedoStroke(snapshot: DetailSnapshot): Promise<void>;
  /** Drops what was begun. */
  cancelCurrentStroke(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    addDetailsService: AddDetailsService;
  }
}

Services.addFactory('addDetailsService', (): AddDetailsService => {
  let session: DetailsSession | undefined;
  return {
    activate(backup) {
      session = new DetailsSession(backup);
    },
    settled: async () => session?.settled(),
    deactivate() {
      session?.close();
      session = undefined;
    },
    setParameters: (values) => session?.details.setParameters(values),
    setSnapSettings: (values) => session?.details.setSnapSettings(values),
    makeUndoRedoStroke: async (snapshot) => session?.restore(snapshot),
    cancelCurrentStroke: () => session?.cancelCurrentStroke(),
  };
});
