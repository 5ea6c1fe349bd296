import type { Tool } from '../../tools/tool';
import type { ToolsAPI } from '../../tools/toolsAPI';

const TEMPLATES = '~currentDeployment/modules/transformation/templates';

/** Per tool: its command, which is its hot key too, and words that find it. */
const TOOLS: Readonly<Record<string, readonly string[]>> = {
  move: ['translate', 'position', 'shift'],
  scale: ['resize', 'size', 'stretch'],
  rotate: ['turn', 'spin'],
  skew: ['shear', 'slant'],
  taper: ['narrow', 'cone'],
  twist: ['wring', 'screw'],
  bend: ['curve', 'arc'],
  inflate: ['swell', 'balloon'],
  flatten: ['press', 'squash'],
};

const BASIC = ['move', 'scale', 'rotate'];

/** Tools that move, turn and bend what is selected by handles and values. */
export function declareTools({ Transformation, SelectionFilters }: ToolsAPI): void {
  for (const [id, aliases] of Object.entries(TOOLS)) {
    const commandId = `transformation${id[0].toUpperCase()}${id.slice(1)}`;
    const tool: Tool = Transformation.addTool(id)
      .forSelection(SelectionFilters.notEmpty)
      .bindTransformationId(id, !BASIC.includes(id))
      .allowAnimationRecording()
      .ignoreSelectionClearing()
      .unlockWorkspaceSize()
      .setCameraFullSupportMode(true)
      .implementWith('transformationsService')
      .assignToolbarName('Transform')
      .assignHotkey(commandId)
      .setCommandId(commandId)
      .setUITemplate(`${TEMPLATES}/${id}.html`, true);
    tool.declareAliases(...aliases);
  }
}
