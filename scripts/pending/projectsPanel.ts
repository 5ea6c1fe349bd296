import { Services } from '../core/services';

/** No list of projects covers the editor yet, so its hot keys act from the start. */
Services.eventManagerService.Central.Application.Loaded.subscribe('pending/projectsPanel', () =>
  Services.hotKeysService.leaveProjectView(),
);
