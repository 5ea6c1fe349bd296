import type { Tool } from '../tools/tool';

/** What all tools have in common that change the shape of the selected objects. */
export const changesShape = (tool: Tool): Tool =>
  tool
    .confirmAnimationReseting()
    .confirmDrawingResetting()
    .removeDimensionAtToolFinalization()
    .hideSelectedObjectsDimensions()
    .assignContext('toolkit-complex')
    .assignToolbarName('Modify');
