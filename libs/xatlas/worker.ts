// @address libs/xatlas/xatlas
import { workerScope } from '../../kernel/base/workerScope';
import { createAtlas, startGenerator } from './atlas';
import type { AtlasReply, AtlasRequest } from './messages';
import { readTriangles, writeWithUvs } from './objText';

const scope = workerScope<AtlasRequest, AtlasReply>();

// What is thrown here reaches the page as the worker's error event.
scope.onmessage = ({ data: { action, obj, config } }) => {
  if (action !== 'run') return;
  const triangles = readTriangles(obj);
  const file = writeWithUvs(triangles, createAtlas(triangles, config));
  scope.postMessage({ action: 'output', 'output.obj': file }, [file.buffer]);
};
// Reported like a thrown error, a rejection is one too.
startGenerator().then(() => scope.postMessage({ action: 'ready' }), reportError);
