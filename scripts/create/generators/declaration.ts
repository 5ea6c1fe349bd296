import type { DeclarationSources } from '../../tools/predefinedToolsProvider';
import type { ToolsAPI } from '../../tools/toolsAPI';
import { declareGenerator } from '../generatorTools';

const TOOLS: Readonly<Record<string, readonly string[]>> = {
  screwGenerator: ['bolt', 'nut', 'thread'],
  spiralGenerator: ['spring', 'helix', 'coil'],
  gearGenerator: ['cog', 'rack', 'pinion', 'teeth'],
};

export function declareTools(toolsAPI: ToolsAPI, sources: DeclarationSources): void {
  const segments = ['vase', 'stack', 'prism', 'segments'];
  declareGenerator(toolsAPI, sources, 'shapeGenerator', 'shapeCreationService', segments);
  for (const [id, aliases] of Object.entries(TOOLS)) {
    declareGenerator(toolsAPI, sources, id, 'primitivesCreationToolService', aliases);
  }
}
