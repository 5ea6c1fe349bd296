import type { ToolsAPI } from '../../tools/toolsAPI';
import { declareMeasuring } from '../declareMeasuring';

export function declareTools(toolsAPI: ToolsAPI): void {
  declareMeasuring(toolsAPI, 'measurements').declareAliases('ruler', 'distance', 'angle');
}
