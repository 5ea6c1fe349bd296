/*
 * Builds one view model per tool, holding a snapshot of the tool's name, hot key, icon and state.
 * `refresh` reads the tool again, while `click` starts it through the given callback and then
 * updates the active and enabled flags.
 */
import type { HintsManager } from '../../ui/hints/hintsManager';
import type { ToolFramework } from '../switching/toolFramework';
import type { ToolButtonModel, ToolButtonsOptions } from '../switching/toolTypeRegistry';
import type { Tool } from '../tool';

/** Makes the buttons that start tools, for toolbars and panels. */
export function createToolButtons(
  tools: readonly Tool[],
  options: ToolButtonsOptions,
  framework: ToolFramework,
  hints: () => HintsManager,
  activate: (tool: Tool) => Promise<unknown>,
): ToolButtonModel[] {
  return tools.map((tool) => {
    const hotKeyName = tool.tryGetHotKeyName();
    const nameAndKey = hotKeyName ? `${tool.getName()} ${hotKeyName}` : tool.getName();
    const button: ToolButtonModel = {
      toolTypeId: tool.typeId,
      toolId: tool.id,
      text: tool.getName(),
      hotKeyName,
      tooltip: (options.utiliseHintsPanel && hints().getToolHint(tool, 'hover')) || nameAndKey,
      hoverTip: nameAndKey,
      iconClass: tool.getIconClass(),
      isEnabled: tool.canUseNow(),
      isActive: tool.isActive(),
      blokedByTutorial: framework.tutorial.playing && !tool.isAllowedByTutorial(),
      refresh() {
        const key = tool.tryGetHotKeyName();
        button.isActive = tool.isActive();
        button.isEnabled = tool.canUseNow();
        button.text = tool.getName();
        button.hotKeyName = key;
        button.iconClass = tool.getIconClass();
        button.tooltip = key ? `${button.text} (${key})` : button.text;
      },
      async click(event) {
        // The cached flags decide here, not the tool itself. An ignored click leaves the event
        // untouched.
        if (!button.isEnabled || button.isActive) return;
        event?.preventDefault();
        event?.stopPropagation();
        try {
          await activate(tool);
        } catch {
          // The switch has told the user; here only the button is left to follow.
        }
        // Reached after success and failure alike, as the catch above swallows the error.
        button.isActive = tool.isActive();
        button.isEnabled = tool.canUseNow();
      },
    };
    // The options are merged into the very object that `refresh` and `click` close over, so both
    // act on what is returned.
    return Object.assign(
      button,
      options.toolOptions?.find(({ id }) => id === tool.id),
    );
  });
}
