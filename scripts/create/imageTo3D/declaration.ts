import type { DeclarationSources } from '../../tools/predefinedToolsProvider';
import type { ToolsAPI } from '../../tools/toolsAPI';
import { declareGenerator } from '../generatorTools';

export function declareTools(toolsAPI: ToolsAPI, sources: DeclarationSources): void {
  const aliases = ['picture', 'photo', 'relief', 'logo', 'lithophane', 'trace'];
  declareGenerator(toolsAPI, sources, 'imageTo3D', 'imageGeneratorService', aliases);
}
