import { Services } from '../core/services';

/** What the user was doing. */
interface PendingUserState {
  applicationStarted(): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    userStateManagementService: PendingUserState;
  }
}

Services.addFactory('userStateManagementService', () => ({
  applicationStarted: async () => {},
}));
