/*
 * Gives a menu one uniform set of questions and actions per item, whoever answers them.
 * `createBehavior` picks the source: a command's adapter takes over, or else the definition's own
 * conditions, text and click handler are compiled once and then evaluated on demand against the UI
 * context and the item's data. Conditions go through a compiler handed in with the sources, and
 * `createConditionCompiler` builds such a compiler.
 */
import type { LocalizationService, TextTemplate } from '../../core/localizationService';
import type { CodeReference, CodeService, Condition, Predicate } from '../../ui/code/codeService';
import type { CommandsManager } from '../../ui/commandsManager';
import type { MenuItemDefinition } from './menuItemDefinition';
import type { UIContext } from './uiContext';

export type MenuApproach = 'menu' | 'hotkey' | (string & {});

/** What an item does and how it looks, whether a command or the definition itself tells it. */
export interface MenuItemBehavior {
  commandId?: string;
  isActionItem: boolean;
  /** Commands tell of their use themselves. */
  reportsUsage: boolean;
  getText(): string;
  isEnabled(): boolean;
  mayBecomeUsable(): boolean;
  isActive(): boolean;
  isTutorialHighlight(): boolean;
  click(): unknown;
  pressHotKey(): unknown;
  /** Why the item can't be used, or an empty text. */
  getDisabledReason(): string;
}

export interface BehaviorSources {
  readonly code: CodeService;
  readonly commands: CommandsManager;
  readonly localization: LocalizationService;
  readonly uiContext: UIContext;
  compileCondition(condition: Condition): Predicate;
}

/** A plain condition reads the UI context; a reference to a service names it. */
export const createConditionCompiler =
  (code: CodeService) =>
  (condition: Condition): Predicate => {
    // A missing condition counts as met, so an item without `isEnabled` is enabled.
    if (condition === undefined || condition === null) return () => true;
    // The words `with ` or `for `, or a slash past the first character, mark a reference that is
    // resolved as it stands. Thus `undoCount > 0` becomes `with uiContext do undoCount > 0`.
    const isPlain = typeof condition === 'string' && !/with |for /.test(condition) && condition.indexOf('/') < 1;
    return code.resolveFunction(isPlain ? `with uiContext do ${condition}` : condition);
  };

function ofCommand(commandId: string, definition: MenuItemDefinition, { commands }: BehaviorSources): MenuItemBehavior {
  const command = commands.getCommandUIAdapter(commandId);
  // Both invokers are made once, when the behavior is created. The shallow copy means that later
  // changes to the definition's own fields don't reach the command.
  const invoke = (approach: 'menu' | 'hotkey') =>
    definition.withParameters
      ? command.makeBoundInvoker(approach, { ...definition })
      : command.makeUsageFunction(approach);
  return {
    commandId,
    isActionItem: true,
    reportsUsage: false,
    getText: () => command.getName(),
    isEnabled: () => command.canUseNow(),
    mayBecomeUsable: () => command.mayBecomeUsable(),
    isActive: () => command.isActive(),
    isTutorialHighlight: () => command.highlightToolbarIcon(),
    click: invoke('menu'),
    pressHotKey: invoke('hotkey'),
    getDisabledReason: () => command.getBlockReason().text,
  };
}

/** A handler that asks how it was reached is told, and reports its use itself. */
function resolveClick(handler: CodeReference | undefined, code: CodeService) {
  if (!handler) return { click: () => {}, pressHotKey: () => {}, reportsUsage: false };
  const run = code.resolveFunction(handler);
  // A handler that isn't a string, or lacks `$approach` after its first character, takes the path
  // below: it is called without arguments and `reportsUsage` is true.
  if (typeof handler === 'string' && handler.indexOf('$approach') > 0) {
    return {
      click: () => run({ approach: 'menu' }),
      pressHotKey: () => run({ approach: 'hotkey' }),
      reportsUsage: false,
    };
  }
  return { click: () => run(), pressHotKey: () => run(), reportsUsage: true };
}

function ofDefinition(definition: MenuItemDefinition, data: object, sources: BehaviorSources): MenuItemBehavior {
  const { code, localization, uiContext, compileCondition } = sources;
  const text = localization.createTextFactory((definition.text ?? definition.textTemplate) as TextTemplate);
  const isEnabled = compileCondition(definition.isEnabled);
  // Without a condition the item is inactive. The compiler must be bypassed for this, since it
  // turns a missing condition into true.
  const isActive = definition.isActive ? compileCondition(definition.isActive) : () => false;
  const isAsked = definition.isTutorialHighlight ? compileCondition(definition.isTutorialHighlight) : () => false;
  const tooltips = code.compileTooltipsCollection(definition.tooltips ?? [], compileCondition);
  const ask = (condition: Predicate) => !!(condition as (...args: unknown[]) => unknown)(uiContext, data);
  return {
    isActionItem: !!definition.clickHandler,
    ...resolveClick(definition.clickHandler, code),
    getText: () => text(uiContext, data),
    isEnabled: () => ask(isEnabled),
    mayBecomeUsable: () => false,
    isActive: () => ask(isActive),
    isTutorialHighlight: () => ask(isAsked),
    // The first visible tooltip in the order of the definition gives the reason; the later ones
    // are not asked.
    getDisabledReason: () =>
      tooltips.find((tooltip) => tooltip.checkVisibility(uiContext))?.generateText(uiContext) ?? '',
  };
}

export function createBehavior(
  definition: MenuItemDefinition,
  leafId: string,
  data: object,
  sources: BehaviorSources,
): MenuItemBehavior {
  const { command } = definition;
  // A command wins over the definition's own text, conditions and handler. With `command: true`
  // and the leaf id `undo`, the command looked up is `undo`.
  if (!command) return ofDefinition(definition, data, sources);
  return ofCommand(command === true ? leafId : command, definition, sources);
}
