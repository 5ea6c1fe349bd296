import { Services } from '../core/services';

/** The workspace and its grid. */
interface PendingWorkspace {
  reloadWorkspaceSettings(): Promise<void>;
  openWorkspaceDialog(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    workspaceService: PendingWorkspace;
  }
}

Services.addFactory('workspaceService', () => ({
  reloadWorkspaceSettings: async () => {},
  openWorkspaceDialog: () => {},
}));
