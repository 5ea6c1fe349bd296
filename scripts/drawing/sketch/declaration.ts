import type { Tool } from '../../tools/tool';
import type { ToolsAPI } from '../../tools/toolsAPI';

const ROUND = 60;

export function declareTools({ Drawing, SelectionFilters }: ToolsAPI): void {
  const declare = (id: string, ...aliases: string[]): Tool =>
    Drawing.addTool(id)
      .declareAliases('sketch', 'draw', ...aliases)
      .forSelection(SelectionFilters.any)
      .enableRegionSelectionClearingOnActivation()
      .disableAutoSelectionOnUIActivities()
      .implementWith('drawingToolsService')
      .assignContext('toolkit-complex')
      .setUITemplate('~currentDeployment/modules/drawing/3dsketch/templates/3dsketch.html', true)
      .declareBooleanParameter('measurements', true)
      .declareBooleanParameter('erase', false);
  const declareShape = (id: string, ...aliases: string[]) =>
    declare(id, ...aliases).declareNumberParameter('edges', ROUND, 3, 360);

  declare('lineDrawing', 'polyline', 'edge').assignHotkey('sketch').declareNumberParameter('edges', 1, 1, 100);
  declare('splineDrawing', 'curve')
    .declareNumberParameter('points', 1, 1, 100)
    .declareNumberParameter('smoothness', 5, 1, 20);
  declare('arcDrawing', 'bow', 'curve')
    .declareNumberParameter('edges', 15, 3, 360)
    .declareChoiceParameter('type', '1point', '1point', '2point', '3point');
  declare('textDrawing', 'letters', 'font')
    .declareStringParameter('text', 'Text')
    .declareNumberParameter('smoothness', 3, 1, 5)
    .declareChoiceParameter('textAlign', 'bottom', 'bottom', 'center', 'top')
    .declareBooleanParameter('isText', true, true);
  declareShape('circleDrawing', 'round');
  declare('rectangleDrawing', 'square').declareNumberParameter('edges', 1, 1, 100);
  declareShape('ellipseDrawing', 'oval');
  declareShape('donutDrawing', 'ring');
}
