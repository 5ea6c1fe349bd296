import { execFile } from 'node:child_process';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { promisify } from 'node:util';
import express from 'express';
import { expect, onTestFinished, test } from 'vitest';
import { refuseForeignHosts } from './border';

const NOBODY = 65534;

// Only root can start a program as somebody else.
test.runIf(process.platform === 'linux' && process.geteuid?.() === 0)(
  'another account of this computer gets no answer',
  async () => {
    const app = express();
    const server = app.listen(0, '127.0.0.1');
    onTestFinished(() => void server.close());
    await once(server, 'listening');
    const { port } = server.address() as AddressInfo;
    app.use(refuseForeignHosts(port), (_request, response) => void response.end());
    const statusFor = async (uid: number) => {
      // Whoever only asks for a status leaves the connection open, and would wait for it.
      const ask = `process.setuid(${uid}); require('node:http').get('http://127.0.0.1:${port}/', ({ statusCode }) => {
        process.stdout.write(String(statusCode), () => process.exit());
      })`;
      return (await promisify(execFile)(process.execPath, ['-e', ask])).stdout;
    };
    expect(await Promise.all([statusFor(0), statusFor(NOBODY)])).toEqual(['200', '403']);
  },
);
