import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import express from 'express';
import { createContentService } from '../platform/services/content/contentApi';
import { type Disk, nodeDisk } from '../platform/services/content/disk';

const diskFull = () => Object.assign(new Error('no space left'), { code: 'ENOSPC' });

/** A request as a test may want to see or to break it. */
export interface SeenRequest {
  method: string;
  path: string;
}

/** The real content service on a port of its own, with ways to break it. */
export class ContentHarness {
  readonly folder = mkdtempSync(path.join(tmpdir(), 'content-'));
  readonly requests: SeenRequest[] = [];
  isDiskFull = false;
  /** Answers a status in place of the service's answer. */
  failWith: (request: SeenRequest) => number | undefined = () => undefined;
  /** Does the request, but loses the answer. */
  loseAnswer: (request: SeenRequest) => boolean = () => false;
  #server: Server | undefined;
  #port = 0;

  get address(): string {
    return `http://127.0.0.1:${this.#port}/`;
  }

  async start(): Promise<void> {
    const disk: Disk = {
      ...nodeDisk,
      write: (file, content) => {
        if (this.isDiskFull) throw diskFull();
        nodeDisk.write(file, content);
      },
      receive: async (file, body) => {
        if (this.isDiskFull) throw diskFull();
        return nodeDisk.receive(file, body);
      },
    };
    const service = createContentService({
      findFolder: (accountId) => path.join(this.folder, accountId),
      findAccount: async (token) => (['ann', 'ben'].includes(token) ? { id: token } : undefined),
      disk,
      log: { info: () => {}, error: () => {} },
    });
    const app = express();
    app.use((request, response, next) => {
      const seen = { method: request.method, path: decodeURIComponent(request.path) };
      this.requests.push(seen);
      const status = this.failWith(seen);
      if (status) return void response.status(status).json({ message: 'Broken on purpose.' });
      if (this.loseAnswer(seen)) response.json = () => response.destroy() as unknown as typeof response;
      next();
    });
    app.use(service);
    this.#server = createServer(app);
    await new Promise<void>((resolve) => this.#server?.listen(this.#port, '127.0.0.1', resolve));
    this.#port = (this.#server.address() as AddressInfo).port;
  }

  stop(): void {
    this.#server?.closeAllConnections();
    this.#server?.close();
  }

  async restart(): Promise<void> {
    this.stop();
    await this.start();
  }

  remove(): void {
    this.stop();
    rmSync(this.folder, { recursive: true, force: true });
  }
}
