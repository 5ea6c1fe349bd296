import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { ProtocolPipe } from './protocol';

test('messages arrive whole however the pipe cuts them, and a lost page or browser fails its calls', async () => {
  const [output, input] = [new PassThrough(), new PassThrough()];
  const pipe = new ProtocolPipe(output, input);
  const page = pipe.session('page');
  const titles: string[] = [];
  page.on('Target.targetInfoChanged', ({ targetInfo }) => titles.push(targetInfo.title));

  const version = pipe.browser.send('Browser.getVersion');
  const event = { method: 'Target.targetInfoChanged', params: { targetInfo: { title: 'Zähne' } }, sessionId: 'page' };
  const bytes = Buffer.from(`${JSON.stringify(event)}\0${JSON.stringify({ id: 1, result: { product: 'Chrome' } })}\0`);
  for (const byte of bytes) input.write(Buffer.from([byte]));
  expect(await version).toEqual({ product: 'Chrome' });
  expect(titles).toEqual(['Zähne']);

  const [reload, close] = [page.send('Page.reload'), pipe.browser.send('Browser.close')];
  pipe.endSession('page');
  await expect(reload).rejects.toThrow('Page.reload: the page has ended.');
  input.destroy();
  await expect(close).rejects.toThrow('Browser.close: the browser has ended.');
});
