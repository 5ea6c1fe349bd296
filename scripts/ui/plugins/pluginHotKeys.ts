import type { TextTemplate } from '../../core/localizationService';
import { Services } from '../../core/services';
import { resolveFunction } from '../code/codeReferences';
import type { TextDefinition } from '../code/codeService';
import { compileTooltipsCollection } from '../hints/tooltips';
import type { ApplicationPlugin } from './applicationPlugin';
import type { HotKeyDefinition } from './pluginManifest';

const REFUSAL_TIME = 2000;

interface HotKeyAction {
  run(): unknown;
  description: string;
}

function makeCommandAction(id: string, definition: HotKeyDefinition): HotKeyAction {
  const { command, withParameters } = definition;
  const adapter = Services.commandsManager.getCommandUIAdapter(command === true ? id : (command ?? id), 'hotkey');
  const parameters = withParameters ? { ...definition } : undefined;
  return { run: adapter.makeBoundInvoker('hotkey', parameters), description: adapter.getName() };
}

function describe(description: TextDefinition | undefined): string {
  const { createTextFactory, tryResolveTemplateString } = Services.localizationService;
  if (typeof description === 'object' && description.stringId) {
    return tryResolveTemplateString(description.stringId, {});
  }
  return createTextFactory(description as TextTemplate)(Services.uiContext);
}

function makeHandlerAction({ handler = false, isEnabled, messages = [], description }: HotKeyDefinition): HotKeyAction {
  const { menuConditionsResolver } = Services.uiManager;
  const act = resolveFunction(handler);
  const canAct = menuConditionsResolver(isEnabled);
  const reasons = compileTooltipsCollection(messages, menuConditionsResolver);
  const text = describe(description);
  return {
    description: text,
    run() {
      const context = Services.uiContext;
      if (canAct(context)) return act();
      const reason = reasons.find((tooltip) => tooltip.checkVisibility(context))?.generateText(context);
      const refusal = `Unable to use ${text}  now`;
      Services.dialogsHelper.showErrorMessage(reason ? `${refusal}. ${reason}` : refusal, REFUSAL_TIME);
      return undefined;
    },
  };
}

function installHotKey(id: string, definition: HotKeyDefinition): void {
  const { hotKey, hotkey, command, isMenuKey = true, allowInInputs = false, otherHotKeys = [], context } = definition;
  const { run, description } = command ? makeCommandAction(id, definition) : makeHandlerAction(definition);
  const keys = [hotKey ?? hotkey ?? '', ...otherHotKeys];
  for (const [index, key] of keys.entries()) {
    Services.hotKeysService.installContextualHotKey(
      context ?? '',
      key,
      run,
      description,
      isMenuKey,
      allowInInputs,
      false,
      id,
      index > 0,
    );
  }
}

export async function installHotKeys(
  plugin: ApplicationPlugin,
  hotKeys: ReadonlyMap<string, HotKeyDefinition>,
): Promise<void> {
  for (const [id, definition] of hotKeys) await plugin.doOnce(`hot key ${id}`, () => installHotKey(id, definition));
  Services.eventManagerService.GUI.HotkeysConfurationUpdated.broadcast();
}
