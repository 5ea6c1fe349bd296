import type { findListener } from '../platform/services/connectionOwner';
import type { findFreePort, listenOnLoopback } from './servers/localServer';

/** What the shell knows about the computer and its own installation. Handed in, so that every platform's way can be tried on any. */
export interface ShellHost {
  platform: NodeJS.Platform;
  architecture: string;
  osVersion: string;
  /** The application's own version. */
  version: string;
  /** The program file that was started. */
  executable: string;
  environment: Readonly<Record<string, string | undefined>>;
  homeFolder: string;
  temporaryFolder: string;
  userDataFolder: string;
  /** The folder of the program itself, with "dist" and "bin" in it. */
  applicationFolder: string;
  now(): Date;
  wait(milliseconds: number): Promise<void>;
  fetch: typeof fetch;
  /** Serves on this computer only; answers how to stop. */
  listen: typeof listenOnLoopback;
  findFreePort: typeof findFreePort;
  /** Whose program answers at a port of this computer. */
  findListener: typeof findListener;
}
