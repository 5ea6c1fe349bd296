import { unitOf } from '../../../kernel/base/units';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { checkMaximum } from '../../create/shapePanel';
import type { Tool } from '../../tools/tool';
import { createPanelMembers } from '../../tools/toolPanel';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { type Choice, DrawingPanel, listOptions, type ToolButton } from '../drawingPanel';
import type { FreehandMode, FreehandTool } from './basicDrawingToolsService';
import type { FreehandValues } from './freehandSettings';
import { PatternSection } from './patternSection';

export type SectionName = 'planes' | 'fill' | 'height' | 'precision' | 'pattern';

const MODES: readonly (readonly [FreehandMode, string])[] = [
  ['Draw', 'drawing/freehand/draw'],
  ['Erase', 'drawing/freehand/erase'],
  ['Move Points', 'drawing/freehand/movePoints'],
];
const SECTIONS = [
  ['planes', 'drawing/sections/planes'],
  ['fill', 'drawing/sections/fill'],
  ['height', 'drawing/sections/height'],
  ['precision', 'drawing/sections/precision'],
  ['pattern', 'drawing/sections/pattern'],
] as const;
const CORNER_STYLES = [
  ['rounded', 'tools/drawing/brushDrawing/cornerStyles/rounded'],
  ['square', 'tools/drawing/brushDrawing/cornerStyles/square'],
  ['flat', 'tools/drawing/brushDrawing/cornerStyles/flat'],
] as const;
const LENGTHS = ['width'];

/** The panel of the freehand drawing. */
export class FreehandPanel extends DrawingPanel<FreehandValues> {
  readonly tool;
  readonly finalizeCallback;
  readonly closeCallback;
  drawingTools: ToolButton[] = [];
  modes: Choice[] = [];
  sections: Choice[] = [];
  section: SectionName = 'planes';
  isHeightZero = false;
  /** The field of the height takes as much, its slider less. */
  gridSizeMax = 0;
  readonly isMoving: boolean;
  readonly cornerStyles = listOptions(CORNER_STYLES);
  readonly patterns: PatternSection | null;
  readonly #freehand: FreehandTool;

  constructor(freehand: FreehandTool, tool: Tool) {
    super(freehand, tool, true);
    const members = createPanelMembers(tool);
    this.tool = members.tool;
    this.finalizeCallback = members.finalizeCallback;
    this.closeCallback = members.closeCallback;
    this.#freehand = freehand;
    this.isTutorialPlaying = isTutorialPlaying();
    this.isMoving = tool.id === 'updateDrawing';
    this.patterns = tool.getParameter('isSVG') === true ? new PatternSection() : null;
    this.refresh();
  }

  /** Gives the fields of the parameters what the rows of a panel read. */
  completeFields(): void {
    const units = Services.mainService.getUnits();
    for (const [name, field] of Object.entries(this.parameters)) {
      const isFine = name === 'svgScale' || LENGTHS.includes(name);
      const unit = LENGTHS.includes(name) ? units : '';
      const decimals = isFine ? (unit === 'in' ? 3 : 1) : 0;
      Object.assign(field, { name, decimals: unit ? 'length' : decimals, step: 10 ** -decimals, unit });
    }
  }

  open(section: SectionName): void {
    if (this.#freehand.openedSection === section) return;
    this.#freehand.openedSection = section;
    this.refresh();
  }

  readonly checkMaxiumumValue = (event: Event): void => {
    checkMaximum(event);
    this.settings.height.valueChanged();
  };

  /** After a change of tool, mode, section or setting. */
  refresh(): void {
    const { settings, lastActivatedMode, surroundings, openedSection } = this.#freehand;
    const { mainService } = Services;
    this.isHeightZero = settings.read().height === 0;
    this.gridSizeMax = unitOf(mainService.getUnits()).toShown(mainService.getGridSize());
    this.objectVisibility.currentState = surroundings.areOthersHidden;
    this.drawingTools = Services.toolsAPI.BasicDrawing.getTools()
      .filter(({ id }) => id !== 'updateDrawing')
      .map((tool) =>
        this.describeTool(tool, () => {
          if (!tool.isActive()) this.#freehand.switchTool(tool);
        }),
      );
    this.modes = MODES.map(([name, key]) => ({
      name,
      text: text(key),
      isActive: name === lastActivatedMode,
      click: () => void this.#freehand.setMode(name),
    }));
    const sections = SECTIONS.filter(([name]) => name !== 'pattern' || this.patterns);
    this.section = sections.some(([name]) => name === openedSection) ? openedSection : 'planes';
    this.sections = sections.map(([name, key]) => ({
      name,
      text: text(key),
      isActive: name === this.section,
      click: () => this.open(name),
    }));
    this.refreshAxes();
  }
}
