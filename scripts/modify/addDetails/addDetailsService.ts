import type { DetailSettings, SnapSettings } from '../../../kernel/details/contracts';
import { Services } from '../../core/services';
import type { Tool } from '../../tools/tool';
import type { ToolBackup } from '../../tools/toolBackup';
import type { DetailSnapshot } from './detailSnapshots';
import { DetailsSession } from './detailsSession';

/** The engine of the Add Details tool. Without an open tool its operations do nothing. */
interface AddDetailsService {
  activate(tool: Tool, backup: ToolBackup): void;
  /** The change that is under way has ended. */
  settled(): Promise<unknown>;
  deactivate(): void;
  setParameters(values: Partial<DetailSettings>): void;
  setSnapSettings(values: SnapSettings): void;
  makeUndoRedoStroke(snapshot: DetailSnapshot): Promise<void>;
  /** Drops what was begun. */
  cancelCurrentStroke(): void;
  invokeMouseClickFromTutorialAutoPlaying(): Promise<void>;
  invokeMouseClickOnDetailFromTutorialAutoPlaying(): Promise<void>;
  invokeDragDetailFromTutorialAutoPlaying(): Promise<void>;
  invokeMeasureValueTypeInFromTutorialAutoPlaying(): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    addDetailsService: AddDetailsService;
  }
}

Services.addFactory('addDetailsService', (): AddDetailsService => {
  let session: DetailsSession | undefined;
  const playAction = async () => session?.playAction();
  return {
    activate(tool, backup) {
      session = new DetailsSession(tool, backup);
    },
    settled: async () => session?.settled(),
    deactivate() {
      session?.close();
      session = undefined;
    },
    setParameters: (values) => session?.setParameters(values),
    setSnapSettings: (values) => session?.details.setSnapSettings(values),
    makeUndoRedoStroke: async (snapshot) => session?.restore(snapshot),
    cancelCurrentStroke: () => session?.cancelCurrentStroke(),
    invokeMouseClickFromTutorialAutoPlaying: playAction,
    invokeMouseClickOnDetailFromTutorialAutoPlaying: playAction,
    invokeDragDetailFromTutorialAutoPlaying: playAction,
    invokeMeasureValueTypeInFromTutorialAutoPlaying: async () => session?.playTypedValue(),
  };
});
