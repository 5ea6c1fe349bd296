import { Readable } from 'node:stream';
import express, { type Response, Router } from 'express';
import type { User } from '../accounts';
import { createUserCheck, userOf } from '../userCheck';
import { readObjectDescription, readPicture, readPictureBytes, readTutorialDescription } from './descriptions';
import { type Collection, idOf, type SharedItem, type SharedItems } from './sharedItems';

const SIGNED_IN_PATHS = ['/shared-objects', '/api/shared-objects', '/shared-items', '/my-tutorials'];

const fail = (status: number, message: string): never => {
  throw Object.assign(new Error(message), { status });
};
const missing = (): never => fail(404, 'There is no such item.');

/** Objects and tutorials that users publish by a link. Whoever has the id may read a finished one. */
export function createSharing(items: SharedItems, findUser: (token: string) => Promise<User | undefined>): Router {
  const router = Router();
  const json = express.json({ limit: '50mb' });

  /** Others don't learn whether an item that isn't theirs exists. */
  async function findOwn(collection: Collection, id: string, response: Response): Promise<SharedItem> {
    const item = await items.find(collection, id);
    return item?.ownerId === userOf(response).id ? item : missing();
  }
  async function findReadable(collection: Collection, id: string): Promise<SharedItem> {
    const item = await items.find(collection, id);
    return item?.isFinished ? item : missing();
  }
  async function addFile(item: SharedItem, source: Readable): Promise<string> {
    const name = await items.files.receive(item.key, source);
    await items.change(item, ({ files }) => ({ files: [...files, name] }));
    return name;
  }

  /** As bytes, whatever they are: what somebody uploaded never runs as a page of this address. */
  async function sendFile(name: string, collection: Collection, response: Response): Promise<void> {
    const found = items.files.find(name);
    const item = found && (await items.findByKey(collection, found.itemKey));
    if (!found || !item?.isFinished) return missing();
    response.set({ 'Content-Type': 'application/octet-stream', 'X-Content-Type-Options': 'nosniff' });
    response.sendFile(found.file, { dotfiles: 'allow' });
  }

  router.use(SIGNED_IN_PATHS, createUserCheck(findUser));

  router.post('/shared-objects', json, async ({ body }, response) => {
    const item = await items.create('sharedObjects', userOf(response).id, readObjectDescription(body));
    response.json({ id: idOf(item) });
  });
  router.post('/shared-objects/:id/uploadObjectFile', async (request, response) => {
    const item = await findOwn('sharedObjects', request.params.id, response);
    if (item.isFinished) fail(409, 'This object has its file already.');
    const fileName = await addFile(item, request);
    await items.change(item, () => ({ fileName, isFinished: true }));
    response.json({ success: true });
  });
  router.delete('/shared-objects/:id', async ({ params }, response) => {
    await items.remove(await findOwn('sharedObjects', params.id, response));
    response.json({ success: true });
  });
  // The editor asks for the record below "api" once more.
  router.get('/api/shared-objects/:id', async ({ params }, response) => {
    const { name, matrix } = await findReadable('sharedObjects', params.id);
    response.json({ id: params.id, name, matrix });
  });
  router.get('/shared-objects/:id/file', async ({ params }, response) => {
    const { fileName } = await findReadable('sharedObjects', params.id);
    await sendFile(fileName, 'sharedObjects', response);
  });

  router.post('/shared-items/createItem', json, async ({ body }, response) => {
    const item = await items.create('sharedTutorials', userOf(response).id, readTutorialDescription(body));
    response.json({ id: idOf(item) });
  });
  router.put('/my-tutorials/:id/reference-image', json, async ({ params, body }, response) => {
    const item = await findOwn('sharedTutorials', params.id, response);
    response.json(await addFile(item, Readable.from([readPictureBytes(body?.referenceImage)])));
  });
  router.post('/my-tutorials/:id/object', async (request, response) => {
    response.json(await addFile(await findOwn('sharedTutorials', request.params.id, response), request));
  });
  router.post('/shared-items/uploadTutorial', express.json({ limit: '500mb' }), async ({ body }, response) => {
    const item = await findOwn('sharedTutorials', String(body?.tutorialId), response);
    if (typeof body.data !== 'string' || !body.data) fail(400, 'The tutorial has no text.');
    const imageUrl = readPicture(`data:image/png;base64,${body.image}`);
    const fileName = await addFile(item, Readable.from([Buffer.from(body.data)]));
    response.json({ fileName, imageUrl });
  });
  router.patch('/shared-items/:id', json, async ({ params, body }, response) => {
    const item = await findOwn('sharedTutorials', params.id, response);
    const { fileName, imageUrl } = body?.updatePackage ?? {};
    if (!item.files.includes(fileName)) fail(400, 'The tutorial has no such file.');
    await items.change(item, () => ({ fileName, imageUrl: readPicture(imageUrl), isFinished: true }));
    response.json({ success: true });
  });
  router.delete('/my-tutorials/:id', async ({ params }, response) => {
    await items.remove(await findOwn('sharedTutorials', params.id, response));
    response.json({ success: true });
  });
  router.get('/shared-items/importItem/:id', async ({ params }, response) => {
    const { name, fileName, version } = await findReadable('sharedTutorials', params.id);
    response.json({ name, fileName, version });
  });
  router.get('/shared-items/downloadTutorial/:file', ({ params }, response) =>
    sendFile(params.file, 'sharedTutorials', response),
  );
  router.get('/shared-items/tutorials/:kind/:file', ({ params }, response) =>
    ['reference-image', 'objects'].includes(params.kind)
      ? sendFile(params.file, 'sharedTutorials', response)
      : missing(),
  );
  return router;
}
