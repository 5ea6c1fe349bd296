import { spawn } from 'node:child_process';
import type { Application } from './contracts';

interface ApplicationHost {
  browserVersion: string;
  windowCount(): number;
  closeWindows(): Promise<void>;
  /** Ends the browser at once, when nothing can be asked any more. */
  killWindows(): void;
  releaseLock(): Promise<void>;
  /** Starts this program, with its arguments. */
  command: readonly string[];
}

export function createApplication(host: ApplicationHost): Application {
  const requestListeners = new Set<() => boolean>();
  const quitListeners = new Set<() => void>();
  let isQuitting = false;

  async function quit(): Promise<void> {
    if (isQuitting) return;
    if (host.windowCount() > 0) {
      // All are asked: each may have its own page to save.
      const answers = [...requestListeners].map((listener) => listener());
      if (answers.includes(true)) return;
    }
    isQuitting = true;
    await host.closeWindows();
    for (const listener of [...quitListeners]) listener();
    await host.releaseLock();
    process.exit(process.exitCode ?? 0);
  }

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void quit());
  process.on('exit', () => host.killWindows());

  return {
    browserVersion: host.browserVersion,
    quit,
    onQuitRequest(listener) {
      requestListeners.add(listener);
      return () => void requestListeners.delete(listener);
    },
    onQuit(listener) {
      quitListeners.add(listener);
      return () => void quitListeners.delete(listener);
    },
    async relaunch() {
      await host.releaseLock();
      if (process.send) {
        // Whoever started this process starts the next one and stays with it.
        await new Promise((resolve) => process.send?.('relaunch', resolve));
        process.exit(0);
      }
      const [program = process.execPath, ...args] = host.command;
      const next = spawn(program, args, { stdio: 'inherit' });
      await new Promise((resolve, reject) => next.once('spawn', resolve).once('error', reject));
      next.unref();
      process.exit(0);
    },
  };
}
