import { Services } from './services';

/** The dictionary's text of a whole key such as "buttons/yes", with the values filled in. */
export function text(key: string, values?: object): string {
  return Services.localizationService.tryResolveTemplateString(key, values);
}

/** Shows that text to the user as a warning. */
export function warn(key: string, values?: object): void {
  Services.notificationsManager.warning(text(key, values));
}
