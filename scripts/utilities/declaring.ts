import type { Tool } from '../tools/tool';

/** What the tools have in common that give an object another geometry. */
export const changesGeometry = (tool: Tool): Tool =>
  tool.confirmAnimationReseting().confirmDrawingResetting().assignToolbarName('Utilities').assignHotkey(tool.id);

/** Those of them that stay open until their changes are applied. */
export const opensPanel = (tool: Tool): Tool =>
  changesGeometry(tool)
    .confirmSelectionClearing()
    .blockSelectionChanges()
    .blockGPUSelection()
    .hideSelectedObjectsDimensions()
    .assignContext('toolkit-complex')
    .setUITemplate(`~currentDeployment/modules/utilities/${tool.id}/templates/${tool.id}.html`, true);
