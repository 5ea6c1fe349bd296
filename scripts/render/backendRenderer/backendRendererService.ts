import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { ToolImplementation } from '../../tools/toolImplementation';
import { closeTool, finalizeTool } from '../../tools/toolPanel';
import type { RenderMode } from '../contracts';
import { OpenRenderTool } from './openRenderTool';

declare module '../../core/services' {
  interface ServiceMap {
    backendRendererService: ToolImplementation;
  }
}

/** In a browser there is none: the rendering program runs already. */
function askShell(request: 'start_renderer' | 'stop_renderer'): void {
  globalThis.desktopBridge?.[request]().catch(globalThis.reportAppError);
}

/** Serves both tools: "backendRenderer" makes a picture, "backendRendererBaking" textures. */
function createRenderTools(): ToolImplementation {
  let mode: RenderMode | undefined;
  let open: OpenRenderTool | undefined;

  async function close(): Promise<void> {
    const closing = open;
    open = undefined;
    if (!closing) return;
    const closed = closing.close();
    askShell('stop_renderer');
    await closed;
  }

  /** The panel may be shown anew while the tool is open, or arrive when it has closed already. */
  function start(element: HTMLElement): void {
    if (!mode) return;
    void close();
    askShell('start_renderer');
    open = new OpenRenderTool(element, mode);
  }

  function end(): Promise<void> {
    mode = undefined;
    return close();
  }

  /** False when nothing has been baked. An unfinished baking refuses the save. */
  function keepBaking(): boolean {
    if (!open?.isWorking()) return Boolean(open?.keepBaking());
    warn('render/baking/unfinished');
    throw false;
  }

  function closePanel(): Promise<unknown> {
    const losesWork = mode === 'baking' || (open?.props.state3 === 'final' && open.isWorking());
    return losesWork ? closeTool() : Services.toolsAPI.complexTransform.tryCancelChanges('sidebar');
  }

  return {
    async activate({ id }) {
      mode = id === 'backendRenderer' ? 'render' : 'baking';
    },
    createUIModel: (tool) => ({
      ref: { set_element: start },
      finalizeCallback: mode === 'baking' ? async () => keepBaking() && finalizeTool(tool) : null,
      closeCallback: closePanel,
    }),
    async saveChanges(tool, callback) {
      // The finalize key and the questions on leaving the tool save too, not only the panel's tick.
      if (mode === 'baking') keepBaking();
      await end();
      tool.invokeCallback(callback);
    },
    pendingWork: () => (mode === 'render' && open?.props.state3 !== 'final' ? 'nothing' : 'changed'),
    findUntried: () => open?.findUntried(),
    cancelChanges: end,
  };
}

Services.addFactory('backendRendererService', createRenderTools);
