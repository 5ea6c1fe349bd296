/** What the shell knows about the computer and its own installation. Handed in, so that every platform's way can be tried on any. */
export interface ShellHost {
  platform: NodeJS.Platform;
  architecture: string;
  osVersion: string;
  /** The application's own version. */
  version: string;
  environment: Readonly<Record<string, string | undefined>>;
  homeFolder: string;
  temporaryFolder: string;
  userDataFolder: string;
  /** The folder of the program itself, with "dist" and "bin" in it. */
  applicationFolder: string;
  now(): Date;
  fetch: typeof fetch;
}
