import type { Tool } from '../../tools/tool';
import type { ToolsAPI } from '../../tools/toolsAPI';

const ROUND = 60;

export function declareTools({ BasicDrawing, SelectionFilters }: ToolsAPI): void {
  const declare = (id: string): Tool =>
    BasicDrawing.addTool(id)
      .forSelection(SelectionFilters.any)
      .enableRegionSelectionClearingOnActivation()
      .blockSelectionChanges()
      .blockRegionSelectionChanges()
      .disableAutoSelectionOnUIActivities()
      .implementWith('basicDrawingToolsService')
      .assignContext('toolkit-complex')
      .setUITemplate('~currentDeployment/modules/drawing/freehand/templates/freehand.html', true);
  const declareDrawing = (id: string, isSVG: boolean): Tool => {
    const tool = declare(id)
      .declareBooleanParameter('measurements', true)
      .declareBooleanParameter('erase', false)
      .declareBooleanParameter('isSVG', isSVG, true);
    return isSVG ? tool.declareNumberParameter('svgScale', 1, 0.2, 10) : tool;
  };
  const declareShape = (id: string) => declareDrawing(id, true).declareNumberParameter('edges', ROUND, 3, 360);

  declareDrawing('brushDrawing', true)
    .assignHotkey('freehand')
    .declareNumberParameter('width', 10, 0.5, 100, true)
    .declareBooleanParameter('enableThickness', true, true)
    .declareChoiceParameter('cornerStyle', 'rounded', 'rounded', 'square', 'flat')
    .declareAliases('paint', 'brush', 'logo', 'stencil');
  declareDrawing('lineDrawing', false);
  declareDrawing('splineDrawing', false)
    .declareNumberParameter('points', 1, 1, 100)
    .declareNumberParameter('smoothness', 5, 1, 20);
  declareDrawing('textDrawing', false)
    .declareStringParameter('text', 'Text')
    .declareNumberParameter('smoothness', 3, 1, 5)
    .declareChoiceParameter('textAlign', 'bottom', 'bottom', 'center', 'top')
    .declareBooleanParameter('isText', true, true);
  declareShape('circleDrawing');
  declareDrawing('rectangleDrawing', true);
  declareShape('ellipseDrawing');
  declareShape('donutDrawing');
  declare('updateDrawing').declareBooleanParameter('isSVG', false, true);
}
