import type { Tool } from '../tools/tool';
import type { ToolsAPI } from '../tools/toolsAPI';

/** A tool that measures the scene. */
export const declareMeasuring = ({ Toolkit }: ToolsAPI, id: string): Tool =>
  Toolkit.addTool(id)
    .blockGPUSelection()
    .blockVisibilityModeChanges()
    .enableRegionSelectionClearingOnActivation(true)
    .blockSelectionChanges()
    .setCameraFullSupportMode(true)
    .implementWith(`${id}ToolService`)
    .assignToolbarName('Utilities')
    .assignHotkey(id)
    .setUITemplate(`~currentDeployment/modules/utilities/${id}/templates/${id}.html`, true);
