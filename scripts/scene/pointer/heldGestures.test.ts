// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { Services } from '../../core/services';
import { changeScene } from '../../core/turns';
import '../../core/eventManagerService';
import '../../ui/uiHelper';
import './interactionService';

const { interactionService, eventManagerService: events } = Services;
const turns = () => new Promise((resolve) => setTimeout(resolve, 20));
let heard: string[];

function click(name: string): void {
  interactionService.callMouseDownFunctions(new MouseEvent(`${name} pressed`));
  window.dispatchEvent(new MouseEvent('mouseup', { button: 0 }));
}

beforeAll(() => events.activateEventPipelines());
beforeEach(() => {
  heard = [];
  const detach = interactionService.attachToolFilters(
    { mousedown: ({ type }) => void heard.push(type) },
    { takesAnyButton: true },
  );
  const stopListening = interactionService.listenToReleases(() => heard.push('released'));
  return () => {
    detach();
    stopListening();
  };
});

test('a click during an undo comes whole, and when all have heard of the undo', async () => {
  events.Central.UndoRedoUsed.subscribe('test', () => heard.push('undone'));
  const undo = changeScene(turns).then(() => events.undoRedoUsed());
  click('first');
  await undo;
  click('second');
  await expect.poll(() => heard).toEqual(['undone', 'first pressed', 'released', 'second pressed', 'released']);
});

test('a click waits for what the click before it changes', async () => {
  const stopListening = interactionService.listenToReleases(() => {
    if (heard.length === 2) void changeScene(turns).then(() => heard.push('changed'));
  });
  const undo = changeScene(turns);
  click('first');
  click('second');
  await undo;
  await expect.poll(() => heard).toEqual(['first pressed', 'released', 'changed', 'second pressed', 'released']);
  stopListening();
});
