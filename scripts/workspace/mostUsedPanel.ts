import { isPlainRecord } from '../core/plainData';
import { Services } from '../core/services';
import type { Tool } from '../tools/tool';
import { usabilitySignals } from '../ui/toolbars/toolbarsManager';
import { rankTools } from './toolRanking';

const PANEL = 'mostUsedPanel';
const TEMPLATE = 'ui/controls/most-used-panel.html';
const LOAD_DELAY = 200;
const WIDE_WINDOW = 1600;
const OWN_ICONS: Readonly<Record<string, string>> = {
  move: 'crv-icon-transformation-move-1',
  scale: 'crv-icon-transformation-scale-1',
  rotate: 'crv-icon-transformation-rotate-1',
};

function describeTool(tool: Tool) {
  const { toolsAPI, localizationService } = Services;
  const isEnabled = toolsAPI.canActivateTool(tool);
  const name = tool.getName();
  const blocked = 'messages/toolIsNotUsableInCurrentContext';
  return {
    name,
    toolName: name,
    iconClass: OWN_ICONS[tool.id] ?? tool.getIconClass(),
    isActive: tool.isActive(),
    isEnabled,
    tooltipText: isEnabled ? name : localizationService.tryResolveTemplateString(blocked, { toolName: name }),
    click() {
      const open = () => toolsAPI.canActivateTool(tool) && toolsAPI.activateTool(tool, undefined, true);
      Promise.resolve(toolsAPI.changeToolInTurn(open)).catch(globalThis.reportAppError);
    },
  };
}

class MostUsedTools {
  #counter: Record<string, number> = {};
  #types: Record<string, string> = {};
  #amount = 4;
  readonly #element: HTMLElement;
  readonly #model = { toolsIcons: [] as ReturnType<typeof describeTool>[] };

  constructor(element: HTMLElement) {
    this.#element = element;
    const title = element.closest('.right-side-panel')?.querySelector('.section-title > span');
    if (title) title.textContent = Services.localizationService.tryResolveString('scene/mostUsed');
    Services.templatesManager.render(element, TEMPLATE, this.#model).catch(globalThis.reportAppError);
  }

  load(): void {
    const { counter, toolTypeMap } = Services.corvanePluginService.getPanelSettings(PANEL);
    for (const [id, count] of Object.entries(isPlainRecord(counter) ? counter : {})) this.#counter[id] = Number(count);
    for (const [id, type] of Object.entries(isPlainRecord(toolTypeMap) ? toolTypeMap : {})) {
      this.#types[id] = String(type);
    }
    this.refresh();
  }

  count(tool: Tool | undefined): void {
    const { toolsAPI, corvanePluginService } = Services;
    if (!tool || tool === toolsAPI.Selection.Tools['Objects'] || tool.typeId === toolsAPI.Primitives._id) return;
    this.#counter[tool.id] = (this.#counter[tool.id] ?? 0) + 1;
    this.#types[tool.id] = tool.typeId;
    corvanePluginService.setPanelSettings(PANEL, { counter: this.#counter, toolTypeMap: this.#types });
  }

  refresh(): void {
    const { toolsAPI } = Services;
    if (document.body.clientWidth >= WIDE_WINDOW) this.#amount = 7;
    const toolsIcons = rankTools(this.#counter, this.#amount).flatMap((id) => {
      const type = this.#types[id] ?? '';
      return toolsAPI.isKnownToolId(type, id) ? [describeTool(toolsAPI.resolveTool(type, id))] : [];
    });
    this.#element.closest<HTMLElement>('.right-side-panel')?.toggleAttribute('hidden', toolsIcons.length === 0);
    this.#model.toolsIcons = toolsIcons;
  }
}

/** The tools that the user works with most, at hand in the right panel. */
Services.behaviorsManager.registerBehavior('mostUsedPanel', {
  dependencies: ['toolsAPI', 'eventManagerService'],
  attach(element, toolsAPI, events, context) {
    const subscriber = `behaviors/lastUsedPanel#${context.$contextId}`;
    const tools = new MostUsedTools(element);
    let lastCounted: Tool | undefined;
    setTimeout(() => tools.load(), LOAD_DELAY);
    events.ApplicationTools.StateChanged.subscribe(() => {
      const tool = toolsAPI.activeTool();
      // The state is told more than once while a tool works. What starts under a dialog, as in the tour, counts for nothing.
      if (tool !== lastCounted && !Services.hotKeysService.isInModalMode()) tools.count(tool);
      tools.refresh();
      lastCounted = tool;
    }, subscriber);
    for (const signal of usabilitySignals(events)) signal.subscribe(() => tools.refresh(), subscriber);
  },
});
