import { readFile } from 'node:fs/promises';
import path from 'node:path';

/** The account at a service that sends mail. */
export interface MailSettings {
  /** Where messages are posted. */
  url: string;
  apiKey: string;
  senderMailAddress: string;
  receiverMailAddress: string[];
}

interface OutsideSettings {
  mail?: MailSettings;
}

/** What the operator has set up in "outside-services.json"; read at each use, so that a change needs no restart. */
export async function readOutsideSettings(dataFolder: string): Promise<OutsideSettings> {
  const text = await readFile(path.join(dataFolder, 'outside-services.json'), 'utf8').catch(() => '{}');
  return JSON.parse(text);
}
