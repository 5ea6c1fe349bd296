import { Services } from '../../core/services';
import type { Tool } from '../../tools/tool';

const TOOL_GROUPS = ['Toolkit', 'Sculpting', 'Transformation', 'Drawing', 'Helpers', 'Primitives', 'Selection'];

function listTools(): Tool[] {
  const groups = TOOL_GROUPS.map((name) => Reflect.get(Services.toolsAPI, name) as { Tools: Record<string, Tool> });
  const tools = groups.flatMap((group) => Object.values(group?.Tools ?? {}));
  const hasSettings = (tool: Tool) => Object.keys(tool.getParametersAndMetadata()).length > 0;
  return [...new Map(tools.map((tool) => [tool.id, tool])).values()].filter(hasSettings);
}

async function resetSettings(): Promise<void> {
  const { toolsAPI, corvanePluginService } = Services;
  const ids = [...listTools().map((tool) => toolsAPI.getToolStorageKey(tool)), 'preferences', 'gridSettings'];
  await Promise.all(ids.map((id) => corvanePluginService.resetPanelSettingsAsync(id)));
}

/** Begins anew with the settings that the editor came with; the projects stay. */
export function restartAppData(): Promise<unknown> {
  const model = {
    cancel: () => dialog.dismiss(false).catch(() => {}),
    async restart() {
      await resetSettings();
      location.reload();
    },
  };
  const dialog = Services.dialogsHelper.openCustomDialog({
    modalId: 'restart-modal',
    templateUrl: 'restart-modal.html',
    backdrop: false,
    keyboard: false,
    model,
  });
  return dialog.result.then(
    (value) => value ?? true,
    () => false,
  );
}
