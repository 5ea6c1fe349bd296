import { afterEach, beforeEach, expect, test } from 'vitest';
import { countUndoSteps, undo } from '../exchangeHands';
import { DesktopProgram } from './desktopProgram';

let program: DesktopProgram;
beforeEach(async () => {
  program = await DesktopProgram.create();
});
afterEach(async ({ task }) => {
  if (task.result?.state === 'fail') console.error(await program.describe());
  await program.close();
});

const HAND_OVER = 'http://localhost:57901/open-with-corvane/x1';

const makeTetrahedron = (name: string, from: number, at: number) =>
  `o ${name}\nv ${at} 0 0\nv ${at + 9} 0 0\nv ${at} 9 0\nv ${at} 0 9\n` +
  [
    [0, 2, 1],
    [0, 1, 3],
    [0, 3, 2],
    [1, 2, 3],
  ]
    .map((face) => `f ${face.map((corner) => corner + from).join(' ')}\n`)
    .join('');

test('a link hands a file to the running program, which names its empty project after it', async () => {
  const editor = await program.openEditor();
  await editor.evaluate(async () => {
    const { sceneService, eventManagerService } = Corvane.Services;
    const options = { gridSize: 700, gridStep: 50, units: 'mm', orientation: 'XZY' };
    for (const name of ['Bracket', 'Another']) await sceneService.newBlankScene(name, options);
    eventManagerService.hideProjectsList();
  });
  const body = [0, 20, 40].map((at, place) => makeTetrahedron(`part${place}`, 4 * place + 1, at)).join('');
  const headers = { 'Content-Type': 'application/octet-stream' };
  const posted = await fetch(`${HAND_OVER}?name=Bracket&filename=b.obj`, { method: 'POST', headers, body });
  expect(posted.status).toBe(200);
  await program.run('xdg-open', 'corvane://local?_openWithCorvaneId=x1');
  await editor.waitForFunction(() => Corvane.Services.sceneService.getCurrentSceneName() === 'Bracket (1)');
  const readNames = () =>
    editor.evaluate(() => Corvane.Services.threejsService.getSelectedObjects().map(({ name }) => name));
  expect(await readNames()).toEqual(['Bracket', 'Bracket', 'Bracket']);
  expect(await editor.locator('.scene-object').count()).toBe(3);
  expect([(await fetch(HAND_OVER)).status, await countUndoSteps(editor)]).toEqual([404, 1]);
  expect(await editor.evaluate(() => location.search)).toBe('');
  await undo(editor);
  expect(await readNames()).toEqual([]);
});
