import type { JSHandle } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { ModalSettings } from '../../../scripts/ui/dialogs/modalsProvider';
import { type OpenEditor, openEditor } from '../../openEditor';

let editor: OpenEditor;
beforeAll(async () => {
  editor = await openEditor();
});
afterAll(() => editor.close());

interface Answer {
  value?: unknown;
  failure?: string;
}

const dialogs = () => editor.page.locator('.modal');
const expectAnswer = (answer: JSHandle<Answer>) => expect.poll(() => answer.evaluate(({ value }) => value));

const confirm = async () => {
  const answer = await editor.page.evaluateHandle(() => {
    const confirmed: Answer = {};
    Corvane.Services.dialogsHelper.confirmAction({ message: 'Sure?' }).then((value) => {
      confirmed.value = value;
    });
    return confirmed;
  });
  await editor.page.locator('.btn-choice-option:focus').waitFor();
  return answer;
};

describe('questions', () => {
  const ask = (choiceId?: string) =>
    editor.page.evaluateHandle((id) => {
      const answer: Answer = {};
      const choices = [{ text: 'One' }, { text: 'Two' }, { text: 'Three' }];
      Corvane.Services.dialogsHelper.makeChoice({ message: 'Which?', choices, choiceId: id }).then((value) => {
        answer.value = value;
      });
      return answer;
    }, choiceId);

  test('the first choice has the focus, and the arrows walk the row', async () => {
    const answer = await ask();
    await editor.page.locator('.btn-choice-option:focus').waitFor();
    expect(await editor.page.locator(':focus').textContent()).toBe('One');
    await editor.page.keyboard.press('ArrowLeft');
    await editor.page.locator('.btn-choice-cancel:focus').waitFor();
    await editor.page.keyboard.press('Enter');
    await expectAnswer(answer).toBe(false);
    expect(await dialogs().count()).toBe(0);
  });

  test('a remembered answer asks no more', async () => {
    const first = await ask('sample question');
    await editor.page.locator('.dialog-check').click();
    await editor.page.getByRole('button', { name: 'Two' }).click();
    await expectAnswer(first).toBe(1);
    await expectAnswer(await ask('sample question')).toBe(1);
    expect(await dialogs().count()).toBe(0);
  });

  test.each([
    ['y', true],
    ['n', false],
    ['Escape', false],
  ])('a confirmation answers the key %s', async (key, expected) => {
    const answer = await confirm();
    await editor.page.keyboard.press(key);
    await expectAnswer(answer).toBe(expected);
  });
});

test('the Enter that answers a question does nothing in the editor behind', async () => {
  const answer = await editor.page.evaluateHandle(() => {
    const { hotKeysService, dialogsHelper } = Corvane.Services;
    const acted: Answer = { value: [] };
    const note = (name: string) => () => void (acted.value as string[]).push(name);
    hotKeysService.installGlobalHotKey('return', note('editor'));
    hotKeysService.installGlobalHotKey('q', note('afterwards'));
    dialogsHelper.confirmAction({ message: 'Sure?' }).then(note('dialog'));
    return acted;
  });
  await editor.page.locator('.btn-choice-option:focus').waitFor();
  await editor.page.keyboard.press('Enter');
  await editor.page.keyboard.press('q');
  await expectAnswer(answer).toEqual(['dialog', 'afterwards']);
});

describe('a custom dialog', () => {
  const open = (settings: ModalSettings) =>
    editor.page.evaluateHandle((given) => {
      const answer: Answer = {};
      Corvane.Services.modalsProvider.open(given).result.then(
        (value) => {
          answer.value = value;
        },
        (error) => {
          answer.failure = String(error);
        },
      );
      return answer;
    }, settings);

  test('goes by a click beside it, unless it is mandatory', async () => {
    const free = await open({ modalId: 'free', template: '<p>Free</p>' });
    await editor.page.locator('#free').click({ position: { x: 5, y: 5 } });
    await expectAnswer(free).toEqual({ result: false, isDismiss: true });
    expect(await dialogs().count()).toBe(0);

    const title = '<h4 class="modal-title">Answer me</h4>';
    const template = `${title}<button data-modal-action="close" data-result="5">Ok</button>`;
    const mandatory = await open({ modalId: 'mandatory', template, mandatory: true });
    await editor.page.locator('#mandatory').click({ position: { x: 5, y: 5 } });
    await editor.page.getByRole('dialog', { name: 'Answer me' }).getByRole('button', { name: 'Ok' }).click();
    await expectAnswer(mandatory).toEqual({ result: '5', isDismiss: false });
  });

  test('leaves the next Esc alone after one in its own field', async () => {
    const template = '<div rv-numeric-box="size"></div><button data-modal-action="close">Ok</button>';
    await open({ modalId: 'sized', template, model: { size: 5 }, keyboard: false });
    await editor.page.locator('#sized input').press('Escape');
    await editor.page.getByRole('button', { name: 'Ok' }).click();
    const next = await confirm();
    await editor.page.keyboard.press('Escape');
    await expectAnswer(next).toBe(false);
  });

  test('is ended by a second Enter after the one that enters a number', async () => {
    const template = '<div rv-numeric-box="size"></div><button class="btn-main" data-modal-action="close">Ok</button>';
    const answer = await open({ template, model: { size: 5 }, keyboard: false });
    await dialogs().locator('input').press('Enter');
    expect(await dialogs().count()).toBe(1);
    await editor.page.keyboard.press('Enter');
    await expectAnswer(answer).toMatchObject({ isDismiss: false });
  });

  test('keeps every key from the editor behind it, and goes by Esc', async () => {
    const answer = await editor.page.evaluateHandle(() => {
      const acted: Answer = { value: [] };
      const note = (name: string) => () => void (acted.value as string[]).push(name);
      const { hotKeysService, dialogsHelper } = Corvane.Services;
      hotKeysService.installGlobalHotKey('w', note('editor'));
      dialogsHelper.openCustomDialog({ modalId: 'own', template: '<p>Own</p>' }).result.then(note('closed'));
      return acted;
    });
    await editor.page.locator('#own').waitFor();
    await editor.page.keyboard.press('w');
    await editor.page.keyboard.press('Escape');
    await expectAnswer(answer).toEqual(['closed']);
    await editor.page.keyboard.press('w');
    await expectAnswer(answer).toEqual(['closed', 'editor']);
  });

  test('without its template it fails, tells the user and leaves the keys alone', async () => {
    const told = editor.page.locator('.toast-error', { hasText: 'could not be loaded' }).waitFor();
    const answer = await open({ templateUrl: 'nowhere.html' });
    const failure = expect.poll(() => answer.evaluate((missing) => missing.failure));
    await failure.toBe('Template not found: nowhere.html');
    await told;
    expect(await editor.page.evaluate(() => Corvane.Services.hotKeysService.isInModalMode())).toBe(false);
    editor.consoleErrors.length = 0;
  });
});

test('a deletion takes what stays ticked, and a "no" forgets the ticks', async () => {
  const ask = () =>
    editor.page.evaluateHandle(async () => {
      const { threejsService, dialogsHelper } = Corvane.Services;
      const [cube] = threejsService.getAllRealObjects();
      if (threejsService.getAllRealObjects().length === 1) await threejsService.duplicateObjects(cube);
      threejsService.selectAllObjects();
      const answer: Answer = {};
      dialogsHelper.confirmOperationOverSelectedObjects({ message: 'Delete?' }).then((value) => {
        answer.value = value;
      });
      return answer;
    });
  const readTicked = () =>
    editor.page.evaluate(() => Corvane.Services.threejsService.getSelectedDeleteObjectUUIDs()?.length);

  const refused = await ask();
  await editor.page.locator('.object-tile-check').first().click();
  expect(await readTicked()).toBe(1);
  await editor.page.keyboard.press('n');
  await expectAnswer(refused).toBe(false);
  expect(await readTicked()).toBeUndefined();

  const confirmed = await ask();
  // A click beside the box counts too.
  await editor.page.locator('.object-tile').nth(1).click();
  await editor.page.getByRole('button', { name: 'Yes' }).click();
  await expectAnswer(confirmed).toBe(true);
  expect(await readTicked()).toBe(1);
});

test('the picture chooser refuses what is no usable picture', async () => {
  const choose = async (name: string, mimeType: string, size: number) => {
    const chooser = editor.page.waitForEvent('filechooser');
    const answer = await editor.page.evaluateHandle(() => {
      const chosen: Answer = {};
      Corvane.Services.dialogsHelper.openLoadImageDialog({}, true).then((value) => {
        chosen.value = value.name;
      });
      return chosen;
    });
    await (await chooser).setFiles({ name, mimeType, buffer: Buffer.alloc(size) });
    return answer;
  };
  await choose('notes.txt', 'text/plain', 10);
  await editor.page.locator('.toast-warning', { hasText: 'no picture' }).waitFor();
  await choose('scan.tiff', 'image/tiff', 10);
  await editor.page.locator('.toast-warning', { hasText: 'TIFF' }).waitFor();
  await choose('poster.png', 'image/png', 4 * 1024 * 1024);
  await editor.page.locator('.toast-warning', { hasText: 'larger than 3 MB' }).waitFor();
  await expectAnswer(await choose('small.png', 'image/png', 1000)).toBe('small.png');
});

test('a notice that a press in the view has hidden leaves its place to the next one', async () => {
  const { page } = editor;
  const tell = async (message: string) => {
    await page.evaluate((text) => Corvane.Services.notificationsManager.warning(text, 60_000), message);
    return page.locator('.toast', { hasText: message }).evaluate((toast: HTMLElement) => toast.offsetTop);
  };
  await tell('The first');
  await page.locator('#corvane-canvas').click();
  expect(await tell('The second')).toBe(0);
});

describe('the progress dialog', () => {
  const begin = () =>
    editor.page.evaluateHandle(() => Corvane.Services.dialogsHelper.showProgressDialog('Import', true, 20));

  test('counts, and after Esc waits until the work has stopped', async () => {
    const operation = await begin();
    const bar = editor.page.locator('.progress-bar[role="progressbar"]');
    await bar.waitFor({ state: 'attached' });
    await operation.evaluate((state) => void state.updateFiniteProgress(5));
    await editor.page.getByText('25%').first().waitFor();
    expect(await bar.getAttribute('style')).toBe('width :25.0%');
    await editor.page.keyboard.press('Escape');
    expect(await operation.evaluate(({ aborting }) => aborting)).toBe(true);
    expect(await dialogs().count()).toBe(1);
    await operation.evaluate((state) => void state.markAsCanceled('Stopped'));
    await editor.page.locator('.toast-error', { hasText: 'Stopped' }).waitFor();
    await expect.poll(() => dialogs().count()).toBe(0);
  });

  test('is not cancelled by an Enter that was typed for the field behind it', async () => {
    await editor.page.evaluate(() => {
      const typing = new AbortController();
      const press = ({ target }: FocusEvent) => {
        if (!(target instanceof HTMLButtonElement)) return;
        typing.abort();
        target.click();
      };
      document.addEventListener('focusin', press, { signal: typing.signal });
    });
    const operation = await begin();
    await expect.poll(() => editor.page.evaluate(() => document.activeElement?.textContent)).toBe('Cancel');
    expect(await operation.evaluate(({ aborting }) => aborting)).toBe(false);
    await operation.evaluate((state) => void state.markAsCompleted());
    await expect.poll(() => dialogs().count()).toBe(0);
  });

  test('Esc takes an offered skip instead of the abort', async () => {
    const operation = await begin();
    await editor.page.locator('.progress-stage').waitFor();
    await operation.evaluate((state) => void state.enableSkip(() => {}));
    await editor.page.getByRole('button', { name: 'Skip' }).waitFor();
    await editor.page.keyboard.press('Escape');
    const state = await operation.evaluate(({ aborting, skipOptions }) => [aborting, skipOptions.skippingNow]);
    expect(state).toEqual([false, true]);
    await operation.evaluate((ended) => void ended.markAsCompleted());
    await expect.poll(() => dialogs().count()).toBe(0);
  });
});
