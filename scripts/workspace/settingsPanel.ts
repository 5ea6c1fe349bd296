import { Services } from '../core/services';
import type { SidebarClient } from '../ui/panels/panelsManager';

const TEMPLATES = '~currentDeployment/modules/settings/templates/';

const panels: { readonly title: string; readonly hasUnkeptEdits: boolean; keepEdits(): void }[] = [];

/**
 * Before every save, automatic ones too: objects may stand already where only the new size of the workspace has room
 * for them.
 */
export function keepShownSettings(): void {
  Services.corvanePluginService.storeRefusedSettings();
  for (const panel of panels) panel.keepEdits();
}

/** The title of a panel with edits that no save has taken yet. */
export const findUnkeptPanel = (): string | undefined => panels.find((panel) => panel.hasUnkeptEdits)?.title;

/**
 * A panel of settings in the left sidebar. Every edit shows in the scene at once; finalizing keeps the edits, and closing
 * asks whether to take them back to what they were when the panel opened.
 */
export class SettingsPanel<Model extends object, Settings extends object> {
  /** None while the panel is closed. */
  model: Model | undefined;
  /** The panel has edits that were not applied. */
  isChanged = false;
  /** Some of these are stored all the same: a discard has to take them back there, too. */
  isKept = false;
  hasUnkeptEdits = false;
  readonly title: string;
  readonly #file: string;
  readonly #keep: () => unknown;
  #panel: SidebarClient | undefined;
  #before: Settings | undefined;

  constructor(id: string, titleKey: string, file: string, keep: () => unknown = () => {}) {
    this.#file = file;
    this.#keep = keep;
    this.title = Services.localizationService.tryResolveString(titleKey);
    Services.panelsManager.registerClientForLeftSidebar(
      id,
      this.title,
      (panel) => {
        this.#panel = panel;
      },
      { closeIcon: true },
    );
    panels.push(this);
  }

  /** An open panel only comes to the front. */
  async open(settings: Settings, createModel: () => Model): Promise<void> {
    if (this.#panel?.isVisible()) {
      this.#panel.makeCurrent();
      return;
    }
    this.isKept = false;
    this.model = createModel();
    this.#before = structuredClone(settings);
    await this.#panel?.showTemplate(`${TEMPLATES}${this.#file}`, this.model, this.title);
  }

  /** Number fields read their limits anew. */
  rebind(): void {
    if (this.model) this.#panel?.updateModelForContent(this.model);
  }

  hide(): void {
    this.#panel?.hide(true);
    this.forget();
  }

  markChanged(): void {
    this.isChanged = this.hasUnkeptEdits = true;
  }

  /** Stores the edits, which are still to be applied or discarded. Those that can't be stored are told with false. */
  keepEdits(): void {
    if (!this.model || !this.isChanged) return;
    this.isKept = true;
    this.hasUnkeptEdits = this.#keep() === false;
  }

  /** Takes over what was changed elsewhere: it is no edit of the panel's, and a discard leaves it. */
  accept(changes: Partial<Settings>): void {
    if (this.#before) Object.assign(this.#before, changes);
  }

  forget(): void {
    this.model = undefined;
    this.#before = undefined;
    this.isChanged = this.hasUnkeptEdits = false;
  }

  /**
   * The sidebar closes the panel when this resolves, and keeps it when this rejects. Settings that cannot be given back,
   * which `giveBack` tells with false, keep it open too.
   */
  async close(giveBack: (before: Settings) => unknown): Promise<void> {
    if (this.isChanged && this.#before) {
      if ((await Services.dialogsHelper.askToDiscardChanges()) !== 'discardChanges') throw false;
      if ((await giveBack(this.#before)) === false) throw false;
    }
    this.forget();
  }
}
