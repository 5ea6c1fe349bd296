import type { DeclarationSources } from '../../tools/predefinedToolsProvider';
import type { ToolsAPI } from '../../tools/toolsAPI';
import { declareGenerator } from '../generatorTools';

export function declareTools(toolsAPI: ToolsAPI, sources: DeclarationSources): void {
  const aliases = ['letters', 'lettering', 'font', 'write', 'name'];
  declareGenerator(toolsAPI, sources, 'textGenerator', 'textGeneratorService', aliases);
}
