import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { PanelField } from '../../tools/parameters/panelModel';
import type { Tool } from '../../tools/tool';
import { createPanelMembers } from '../../tools/toolPanel';
import { isToolAwaited, isTutorialPlaying } from '../../tools/tutorialGate';
import { FontSection } from '../fontSection';
import { PlaneSection } from '../planeSection';
import type { FreehandMode, FreehandTool } from './basicDrawingToolsService';
import { PatternSection } from './patternSection';

type SectionName = 'planes' | 'fill' | 'height' | 'precision' | 'pattern';

interface Choice {
  name: string;
  text: string;
  isActive: boolean;
  click(): void;
}

interface ToolButton extends Choice {
  hoverText: string;
  iconClass: string;
  isTutorialHighlight: boolean;
}

const MODES: readonly (readonly [FreehandMode, string])[] = [
  ['Draw', 'drawing/freehand/draw'],
  ['Erase', 'drawing/freehand/erase'],
  ['Move Points', 'drawing/freehand/movePoints'],
];
const SECTIONS = [
  ['planes', 'drawing/sections/planes'],
  ['fill', 'drawing/freehand/fill'],
  ['height', 'drawing/freehand/height'],
  ['precision', 'drawing/sections/precision'],
  ['pattern', 'drawing/freehand/pattern'],
] as const;
const CORNER_STYLES = [
  ['rounded', 'tools/drawing/brushDrawing/cornerStyles/rounded'],
  ['square', 'tools/drawing/brushDrawing/cornerStyles/square'],
  ['flat', 'tools/drawing/brushDrawing/cornerStyles/flat'],
] as const;
const ALIGNMENTS = [
  ['bottom', 'tools/drawing/textDrawing/textAlign/bottom'],
  ['center', 'tools/drawing/textDrawing/textAlign/center'],
  ['top', 'tools/drawing/textDrawing/textAlign/top'],
] as const;
const LENGTHS = ['width'];

const listOptions = (options: readonly (readonly [string, string])[]) =>
  options.map(([value, key]) => ({ value, label: text(key) }));

/** The section that the user left open. */
let opened: SectionName = 'planes';

/** The panel of the freehand drawing. */
export class FreehandPanel {
  readonly tool;
  readonly finalizeCallback;
  readonly closeCallback;
  readonly settings;
  /** One per parameter of the tool, given by the tool framework. */
  parameters: Record<string, PanelField> = {};
  drawingTools: ToolButton[] = [];
  modes: Choice[] = [];
  sections: Choice[] = [];
  axes: Choice[] = [];
  section: SectionName = opened;
  isHeightZero = false;
  isTutorialPlaying = isTutorialPlaying();
  readonly blockedByTutorialsFeatures: Record<string, boolean> = {};
  readonly isMoving: boolean;
  readonly cornerStyles = listOptions(CORNER_STYLES);
  readonly textAligns = listOptions(ALIGNMENTS);
  readonly objectVisibility;
  readonly planes: PlaneSection;
  readonly fonts: FontSection | null;
  readonly patterns: PatternSection | null;
  readonly #freehand: FreehandTool;
  readonly #tool: Tool;

  constructor(freehand: FreehandTool, tool: Tool) {
    const { drawingService } = Services;
    const members = createPanelMembers(tool);
    this.tool = members.tool;
    this.finalizeCallback = members.finalizeCallback;
    this.closeCallback = members.closeCallback;
    this.#freehand = freehand;
    this.#tool = tool;
    this.isMoving = tool.id === 'updateDrawing';
    this.settings = freehand.settings.fields;
    this.objectVisibility = {
      currentState: freehand.surroundings.areOthersHidden,
      changeVisibility: () => freehand.surroundings.setOthersHidden(this.objectVisibility.currentState),
    };
    this.planes = new PlaneSection({
      kind: 'freehand',
      registry: drawingService.getPlaneRegistry(true),
      describe: () => ({ id: tool.id, typeId: tool.typeId, name: tool.getName() }),
      planesChanged: () => drawingService.updateDrawingPlanes(true),
      planeMoved: () => drawingService.updateDrawingPlanes(true),
    });
    this.fonts = tool.hasParameter('isText')
      ? new FontSection({
          getFont: () => drawingService.getLastUsedFont(true),
          setFont: (id) => drawingService.setFont(true, id),
        })
      : null;
    this.patterns = tool.getParameter('isSVG') === true ? new PatternSection() : null;
    this.refresh();
  }

  /** Gives the fields of the parameters what the rows of a panel read. */
  completeFields(): void {
    const isInches = Services.mainService.getUnits() === 'in';
    for (const [name, field] of Object.entries(this.parameters)) {
      const isFine = name === 'svgScale' || LENGTHS.includes(name);
      const unit = LENGTHS.includes(name) ? (isInches ? 'in' : 'mm') : '';
      const decimals = isFine ? (unit === 'in' ? 3 : 1) : 0;
      Object.assign(field, { name, decimals, step: 10 ** -decimals, unit });
    }
  }

  close(): void {
    this.planes.close();
  }

  open(section: SectionName): void {
    if (opened === section) return;
    opened = section;
    this.refresh();
  }

  /** After a change of tool, mode, section or setting. */
  refresh(): void {
    const { settings, lastActivatedMode, surroundings } = this.#freehand;
    const values = settings.read();
    this.isHeightZero = values.height === 0;
    this.objectVisibility.currentState = surroundings.areOthersHidden;
    this.drawingTools = Services.toolsAPI.BasicDrawing.getTools()
      .filter(({ id }) => id !== 'updateDrawing')
      .map((tool) => this.#describeTool(tool));
    this.modes = MODES.map(([name, key]) => ({
      name,
      text: text(key),
      isActive: name === lastActivatedMode,
      click: () => void this.#freehand.setMode(name),
    }));
    const sections = SECTIONS.filter(([name]) => name !== 'pattern' || this.patterns);
    this.section = sections.some(([name]) => name === opened) ? opened : 'planes';
    this.sections = sections.map(([name, key]) => ({
      name,
      text: text(key),
      isActive: name === this.section,
      click: () => this.open(name),
    }));
    this.axes = this.#listAxes().map(([name, axis]) => ({
      name,
      text: name,
      isActive: values.symmetryAxis === axis,
      click: () => {
        settings.write({ symmetryAxis: axis });
        settings.onChange();
      },
    }));
  }

  #describeTool(tool: Tool): ToolButton {
    const { hintsManager } = Services;
    return {
      name: tool.id,
      text: tool.getName(),
      hoverText: hintsManager.getToolHint(tool, 'hover'),
      iconClass: tool.getIconClass(),
      isActive: tool === this.#tool,
      isTutorialHighlight: isToolAwaited(tool.id),
      click: () => {
        if (!tool.isActive()) this.#freehand.switchTool(tool);
      },
    };
  }

  /** By the letters that the user sees: with the Z axis up, Y and Z have changed places. */
  #listAxes(): readonly (readonly [name: string, axis: 'x' | 'y' | 'z'])[] {
    const isXYZ = Services.mainService.getOrientation() === 'XYZ';
    return [
      ['X', 'x'],
      ['Y', isXYZ ? 'z' : 'y'],
      ['Z', isXYZ ? 'y' : 'z'],
    ];
  }
}
