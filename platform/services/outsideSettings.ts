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

/** A marketplace for printable models, and the account of this program there. */
export interface MarketplaceSettings {
  /** Scheme and host of its web interface. */
  apiRoot: string;
  /** Scheme and host of its sign-in. */
  signInRoot: string;
  /** The key under which it knows this program; pages may see it. */
  apiKey: string;
  clientSecret: string;
  /** Further addresses from which it hands out files. */
  downloadRoots?: string[];
}

interface OutsideSettings {
  mail?: MailSettings;
  marketplace?: MarketplaceSettings;
}

/** What the operator has set up in "outside-services.json"; read at each use, so that a change needs no restart. */
export async function readOutsideSettings(dataFolder: string): Promise<OutsideSettings> {
  const text = await readFile(path.join(dataFolder, 'outside-services.json'), 'utf8').catch(() => '{}');
  return JSON.parse(text);
}
