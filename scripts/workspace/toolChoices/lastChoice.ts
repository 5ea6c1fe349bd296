import { Services } from '../../core/services';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { ToolChoice } from '../../ui/toolbars/definitions';

const OBJECT_SELECTION = 'objects';

/** Knows which of a few related tools was used last. */
export class LastChoice {
  readonly #commands: Readonly<Record<string, string>>;
  #lastUsed: string | undefined;

  /** The commands stand under the ids of their tools, the usual one first. */
  constructor(serviceName: string, commands: Readonly<Record<string, string>>) {
    this.#commands = commands;
    Services.eventManagerService.ApplicationTools.StateChanged.subscribe(
      `services/${serviceName}`,
      (_typeId, toolId) => {
        // Between two tools the user selects objects.
        if (toolId && toolId !== OBJECT_SELECTION) this.remember(toolId);
      },
    );
  }

  /** Any other tool makes the usual one the default again. */
  remember(toolId: string): void {
    const lastUsed = Object.hasOwn(this.#commands, toolId) ? toolId : undefined;
    if (lastUsed === this.#lastUsed) return;
    this.#lastUsed = lastUsed;
    Services.toolbarsManager.getTopToolbar()?.refresh();
  }

  /** A tutorial speaks of the buttons as they are at first. */
  list(): ToolChoice[] {
    const lastUsed = isTutorialPlaying() ? undefined : this.#lastUsed;
    const ids = Object.keys(this.#commands);
    return ids.map((id) => ({
      id,
      command: this.#commands[id] ?? id,
      isDefault: id === (lastUsed ?? ids[0]),
      isLastUsed: id === lastUsed,
    }));
  }
}
