import { Services } from '../../core/services';
import { registerComponent } from '../../ui/binding/registry';
import type { SidebarClient } from '../../ui/panels/panelsManager';
import { type TreeRow, TreeRows, TreeState } from './sceneTreeRows';

/** The side panel with the tree of all objects and their parts. */
interface SceneTreeService {
  openSceneTreePanel(): Promise<void>;
  /** "init" closes every row but the scene's. */
  updateSidebarContent(mode?: string): void;
  closePanel(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    sceneTreeService: SceneTreeService;
  }
}

const SUBSCRIBER = 'services/sceneTreeService';

const ROW_BUTTONS = `
<button type="button" class="tree-button allow-hotkeys" rv-unless="item.type | eq 'scene'" rv-data-id="item.id" rv-tooltip="'tools/sceneTree/visibility' | localized" rv-aria-label="'tools/sceneTree/visibility' | localized" rv-on-click="item.toggleVisibility"><i rv-class-crv-icon-eye-open="item.visible" rv-class-crv-icon-eye-closed="item.visible | not"></i></button>
<button type="button" class="tree-button allow-hotkeys" rv-unless="item.type | eq 'scene'" rv-data-id="item.id" rv-tooltip="'tools/sceneTree/lock' | localized" rv-aria-label="'tools/sceneTree/lock' | localized" rv-on-click="item.toggleLock"><i rv-class-crv-icon-locked="item.locked" rv-class-crv-icon-lock="item.locked | not"></i></button>
<button type="button" class="tree-button allow-hotkeys" rv-unless="item.type | eq 'scene'" rv-data-id="item.id" rv-tooltip="'tools/sceneTree/isolate' | localized" rv-aria-label="'tools/sceneTree/isolate' | localized" rv-on-click="item.toggleIsolate"><i class="crv-icon-object-isolate"></i></button>`;

const TREE_ITEM = `
<div class="tree-row" rv-class-tree-row-hidden="item.visible | eq false">
  <button type="button" class="tree-folder allow-hotkeys" rv-class-tree-folder-empty="item.hasItems | not" rv-data-id="item.id" rv-aria-label="item.name" rv-aria-expanded="item.open | pick 'true' 'false'" rv-on-click="item.toggleOpen"><i rv-class-crv-icon-group-folder="item.open" rv-class-crv-icon-group-folder-white="item.open | not"></i></button>
  <label class="tree-check corvane-checkbox" rv-unless="item.type | eq 'scene'"><input type="checkbox" class="allow-hotkeys" rv-data-id="item.id" rv-checked="item.selected" rv-on-change="item.toggleSelection"><span class="checkbox-control"></span></label>
  <span class="tree-name" rv-unless="item.changeName">{item.name}</span>
  <span class="tree-name" rv-if="item.changeName" rv-data-id="item.id" rv-editable-text="item.name" rv-on-change="item.changeName"></span>
  ${ROW_BUTTONS}
</div>
<div class="tree-children" rv-if="item.open"><tree-nested-item rv-each-child="item.items" item="child"></tree-nested-item></div>`;

const PANEL = `
<li class="sidepanel-row scene-tree-content"><div class="full-scene-tree-content"><tree-nested-item item="item"></tree-nested-item></div></li>`;

function closeAllRows(state: TreeState): void {
  state.meshes.open = false;
  state.profiles.open = false;
  for (const object of Services.threejsService.getAllRealObjects()) {
    object.open = false;
    object.traverseParts((part) => {
      part._open = false;
    });
  }
}

Services.addFactory('sceneTreeService', [
  'panelsManager',
  'localizationService',
  'eventManagerService',
  'threejsService',
  (panels, texts, events, threejsService): SceneTreeService => {
    const subscriber = events.getSubscriber(SUBSCRIBER);
    const state = new TreeState();
    const rows = new TreeRows(state, () => service.updateSidebarContent(), events.refreshSceneGraph);
    const model: { item: TreeRow | undefined } = { item: undefined };
    const refresh = () => service.updateSidebarContent();
    const { Central, File, Transformation } = events;
    const signals = [
      Transformation.ObjectTransformationCompleted,
      Central.SelectedObjectsLengthChanged,
      Central.RegionSelectionChanged,
      Central.UndoRedoUsed,
      File.Scene.RefreshSceneGraph,
    ];
    let panel: SidebarClient | undefined;
    let isRefreshing = false;

    const service: SceneTreeService = {
      async openSceneTreePanel() {
        closeAllRows(state);
        model.item = rows.build(threejsService.getAllRealObjects());
        for (const signal of signals) signal.subscribe(subscriber, refresh);
        await panel?.showTemplateWithInnerHtml(PANEL, model, 'Scene Tree');
      },
      updateSidebarContent(mode) {
        if (mode === 'init') closeAllRows(state);
        if (!panel?.isVisible() || isRefreshing) return;
        // Several changes in a row end in one tree.
        isRefreshing = true;
        queueMicrotask(() => {
          isRefreshing = false;
          model.item = rows.build(threejsService.getAllRealObjects());
        });
      },
      closePanel() {
        for (const signal of signals) signal.unsubscribe(subscriber, refresh);
        panel?.hide(true);
      },
    };

    registerComponent('tree-nested-item', { template: TREE_ITEM, initialize: (_element, attributes) => attributes });
    panels.registerClientForLeftSidebar(
      'sceneTreeSettings',
      texts.tryResolveString('tools/sceneTree/text'),
      (client) => {
        panel = client;
      },
      { showCloseIcon: true },
    );
    events.Central.CurrentSceneChanged.subscribe(subscriber, () => panel?.hide(true));
    return service;
  },
]);
