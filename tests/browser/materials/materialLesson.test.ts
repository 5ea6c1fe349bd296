/*
 * Records lessons about the material tool and checks them in two ways: proveLesson takes the
 * recorded actions, and the first test then opens its lesson again and tries wrong moves in the
 * learner's place. Each test opens an editor of its own and closes it in a finally block, so a
 * failure leaves no browser page behind for the other.
 */
import { expect, test } from 'vitest';
import { waitForNotice } from '../../exchangeHands';
import {
  addPicture,
  applyMap,
  choose,
  endMaterialTool,
  materialRow,
  pickColor,
  readLooks,
  showMaps,
  tile,
} from '../../materialHands';
import { flipSetting, typeSetting, waitForToolbar } from '../../modellingHands';
import { openEditor } from '../../openEditor';
import {
  chooseFromMenu,
  dropShape,
  openLesson,
  playByNextStep,
  proveLesson,
  readActiveStep,
  readScene,
  waitForRest,
} from '../../tutorialHands';
import { pressUvButton, waitForLayout } from '../../uvHands';

test('a lesson teaches a material, and refuses what it does not ask for', async () => {
  const editor = await openEditor();
  const { page } = editor;
  // Plays the lesson in small pieces until the wanted control is there. The condition is asked
  // before each piece, so nothing is played if it already holds, and a count of 0 means go on. At
  // currentStep 3 the call passes 5; with no active step it passes 2.
  const playUntil = async (isReached: () => Promise<unknown>) => {
    while (!(await isReached())) await playByNextStep(page, ((await readActiveStep(page))?.currentStep ?? 0) + 2);
  };
  try {
    const lesson = await proveLesson(page, async () => {
      // The cone comes first and the cube second, and the checks below rely on this order: index 0
      // is the light's target, index 1 the object that gets the material.
      await dropShape(page, 'cone', [150, 0, 0]);
      await dropShape(page, 'cube');
      await waitForToolbar(page);
      await page.click('[data-group-id="material"] button');
      await choose(page, 'materialType', 'Toon Material');
      await typeSetting(page, 'opacity', 60);
      await applyMap(page, 'Bump', 'Bricks', 'bricks2');
      await showMaps(page, 'Texture', 'My images');
      await addPicture(page, 'red.png', [255, 0, 0]);
      await tile(page, 'red.png').click();
      await choose(page, 'settings', 'Materials');
      await pickColor(page, '#3366cc');
      await choose(page, 'settings', 'Light');
      await flipSetting(page, 'isLightSource');
      await choose(page, 'target', (await readScene(page))[0].exact.name);
      await endMaterialTool(page, 'apply');
    });
    // This runs inside the page, so it finds both objects there by their order instead of using
    // values from the test.
    const isAimed = () => {
      const [cone, cube] = Corvane.Services.threejsService.getAllRealObjects();
      return cube.getObjectData().lightTargetUUID === cone.uuid;
    };
    expect([(await readLooks(page))[1], await page.evaluate(isAimed)]).toEqual([
      ['toon 3366cc 0.60 0:red.png 1:bricks2'],
      true,
    ]);

    await openLesson(page, lesson);
    await playUntil(() => materialRow(page, 'shininess').count());
    await typeSetting(page, 'shininess', 5);
    // The lesson does not ask for shininess, so the typed 5 must give way to 50. The poll allows
    // for the moment before the box is set back.
    await expect.poll(() => materialRow(page, 'shininess').locator('.numeric-box input').inputValue()).toBe('50');
    await playUntil(() => tile(page, 'bricks2').count());
    expect(await page.locator('.material-tile.tutorial-button-highlight').getAttribute('data-bump')).toBe('bricks2');
    await tile(page, 'bricks1').click();
    await waitForRest(page);
    // The wrong tile must leave no map. The opacity of 0.60 is already there because its step was
    // played earlier, while the colour is still the one from before the lesson's choice.
    expect((await readLooks(page))[1]).toEqual(['toon c8cdd3 0.60']);
    await playUntil(() => page.locator('.color-picker').count());
    await page.keyboard.press('Control+z');
    await waitForNotice(page, 'Undo is not part of this step');
    const findPicker = () => page.locator('.color-picker').boundingBox();
    const place = await findPicker();
    await chooseFromMenu(page, '/file/preferences');
    // Comparing the whole box shows that the refused menu entry neither closed the picker nor
    // moved or resized it.
    expect(await findPicker()).toEqual(place);
    await playByNextStep(page);
    expect((await readLooks(page))[1]).toEqual(['toon 3366cc 0.60 0:red.png 1:bricks2']);
  } finally {
    await editor.close();
  }
});

test('a lesson teaches the other colours, the layouts that the program makes, and every reset', async () => {
  const editor = await openEditor();
  const { page } = editor;
  const chooseLayout = (name: string) => page.click(`.material-panel [data-setting="uvGenerateMode"] [name="${name}"]`);
  try {
    await proveLesson(page, async () => {
      await dropShape(page, 'cube');
      await waitForToolbar(page);
      await page.click('[data-group-id="material"] button');
      await waitForRest(page);
      // Each group of settings is changed before its reset is pressed, so that every reset has
      // something to put back.
      await pickColor(page, '#aa3311', 'emissive');
      await pickColor(page, '#22cc11', 'specular');
      await flipSetting(page, 'wireframe');
      await pickColor(page, '#2211cc', 'wireframe');
      await pressUvButton(page, 'attributesResetDefaults');
      await typeSetting(page, 'opacity', 60);
      await applyMap(page, 'Bump', 'Bricks', 'bricks2');
      await pressUvButton(page, 'mapsResetDefaults');
      await choose(page, 'settings', 'Light');
      await flipSetting(page, 'isLightSource');
      await pickColor(page, '#ffcc11', 'light');
      await pressUvButton(page, 'lightResetDefaults');
      await choose(page, 'settings', 'UV');
      await pressUvButton(page, 'mappingPreview');
      await choose(page, 'projectionName', 'Box UV');
      await typeSetting(page, 'rotation', 45);
      await pressUvButton(page, 'uvsResetDefaults');
      await chooseLayout('unwrapping');
      await pressUvButton(page, 'generateUV');
      // The buttons that follow rearrange the generated layout, so it must be ready before they
      // are pressed.
      await waitForLayout(page);
      for (const id of ['packUV', 'moveToTextureCenter', 'fitToTexture']) await pressUvButton(page, id);
      await chooseLayout('editUV');
      await pressUvButton(page, 'editUVPreview');
      await waitForLayout(page);
      await choose(page, 'settings', 'Materials');
      await typeSetting(page, 'opacity', 70);
      await pressUvButton(page, 'resetMaterial');
      await typeSetting(page, 'opacity', 50);
      // The picker is worked by hand here to teach its other inputs: two number channels first,
      // then a click on the colour field, which Playwright places at the centre.
      await page.click('#colorpickeremissivecolor');
      for (const channel of ['rgb_r', 'rgb_b']) await page.fill(`.color-picker [data-setting="${channel}"]`, '120');
      await page.click('.color-save');
      await page.click('#colorpickermaterialcolor');
      await page.click('.color-field');
      await page.click('.color-save');
      await endMaterialTool(page, 'apply');
    });
  } finally {
    await editor.close();
  }
});
