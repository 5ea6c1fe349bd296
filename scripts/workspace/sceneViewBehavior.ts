import { nextTurn } from '../../kernel/base/slices';
import { type SceneUpdateReason, SceneUpdateReasons } from '../core/sceneUpdateReasons';
import { Services } from '../core/services';
import { closeMenuAfterUse } from '../ui/openMenus';
import { SceneList } from './sceneList';

/** In a flood of signals the list takes at most this part of the page's time. */
const SHARE = 1 / 20;
const LONGEST_REST = 500;

/** Signals come in groups: the list follows them once, before the next picture. */
function oncePerFrame(act: () => void): () => void {
  let isWaiting = false;
  let restsUntil = 0;
  const run = async () => {
    const start = performance.now();
    if (start < restsUntil) return void requestAnimationFrame(run);
    isWaiting = false;
    restsUntil = start + LONGEST_REST;
    act();
    // The rows follow after this, and are laid out and painted with the frame: that costs more than the list itself.
    await nextTurn();
    restsUntil = start + Math.min(LONGEST_REST, (performance.now() - start) / SHARE);
  };
  return () => {
    if (!isWaiting) requestAnimationFrame(run);
    isWaiting = true;
  };
}

/**
 * The list of the scene's objects, with the buttons above it. The right panel is built around its template, and the list
 * comes to life once the templates are there.
 */
Services.templatesManager.subscribeForTemplate('templates/scene/items-list.html', () => {
  Services.behaviorsManager.registerBehavior('sceneViewBehavior', {
    dependencies: ['eventManagerService', 'templatesManager', 'undoRedoService'],
    attach(section, events, templates, undoRedo) {
      const subscriber = 'behaviors/sceneViewBehavior';
      const list = new SceneList();
      templates.bindMarkup(section, list);
      const scrolled = section.querySelector<HTMLElement>('.scene-object-list-scroll-container');
      if (!scrolled) throw new Error("The scene list's markup has no element that scrolls.");
      list.attach(scrolled);
      section.addEventListener('click', (event) => closeMenuAfterUse(event, '.menu-row'));
      const refresh = oncePerFrame(() => list.refresh());
      const refreshRows = oncePerFrame(() => list.refreshRows());
      const follow = (reason?: SceneUpdateReason) => {
        if (reason === SceneUpdateReasons.VisibilityChange) refreshRows();
        else refresh();
      };
      events.Central.ResetScenePagination.subscribe(refresh, subscriber);
      events.File.Scene.RefreshSceneGraph.subscribe(
        (reason) => (reason === 'lightToggle' ? refreshRows() : refresh()),
        subscriber,
      );
      events.Central.SceneUpdated.subscribe(follow, subscriber);
      events.Central.VisibilityUpdated.subscribe(follow, subscriber);
      events.Transformation.ObjectTransformationCompleted.subscribe(() => refreshRows(), subscriber);
      undoRedo.subscribeForUndoRedoActs(subscriber, refresh);
      const refreshSelection = oncePerFrame(() => list.refreshSelection());
      events.Central.SelectedObjectsLengthChanged.subscribe(refreshSelection, subscriber);
      events.View.RenderingModeChanged.subscribe((mode) => list.showRenderingMode(mode), subscriber);
      events.View.GiveViewParameter.subscribe((name) => list.useRenderingModeByName(name), subscriber);
      events.Tutorial.TutorialActiveStepChanged.subscribe(() => list.highlightForTutorial(), subscriber);
      list.refresh();
    },
  });
});
