import type { ArcType } from '../../../kernel/drawing/contracts';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import type { PanelField } from '../../tools/parameters/panelModel';
import type { Tool } from '../../tools/tool';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { DrawingSurfaceMode, SketchTool } from './drawingToolsService';
import { listProfiles } from './drawingToolsService';

const ARCS = [1, 2, 3] as const;
const ARC_TIPS: Readonly<Record<ArcType, string>> = {
  '1point': 'tooltips/drawingToolTips/1point',
  '2point': 'tooltips/drawingToolTips/2point',
  '3point': 'tooltips/drawingToolTips/3point',
};
const ALIGNMENTS = [
  ['bottom', 'tools/drawing/textDrawing/textAlign/bottom'],
  ['center', 'tools/drawing/textDrawing/textAlign/center'],
  ['top', 'tools/drawing/textDrawing/textAlign/top'],
] as const;
const NEW_PROFILE = '-1';
/** Of the sections below the modes; it stays for the next time. */
type Section = 'planes' | 'sketch' | 'precision';
let section: Section = 'planes';

interface ModeButton {
  id: string;
  text: string;
  hoverText: string;
  iconClass: string;
  isActive: boolean;
  isEnabled: boolean;
  click(): void;
}

/** The panel of the 3D sketch. */
export class SketchPanel {
  isPaused = false;
  readonly isTutorialPlaying = isTutorialPlaying();
  readonly isXYZ = Services.mainService.getOrientation() === 'XYZ';
  readonly settings;
  parameters: Record<string, PanelField> = {};
  drawingTools: ModeButton[] = [];
  arcs: ModeButton[] = [];
  readonly textAligns = ALIGNMENTS.map(([value, key]) => ({ value, label: text(key) }));
  profiles: { value: string; label: string }[] = [];
  activeProfile = NEW_PROFILE;
  readonly objectVisibility;
  readonly #sketch: SketchTool;
  readonly #tool: Tool;

  constructor(sketch: SketchTool, tool: Tool) {
    this.#sketch = sketch;
    this.#tool = tool;
    this.settings = sketch.settings.fields;
    this.objectVisibility = {
      currentState: sketch.areOthersHidden,
      changeVisibility: () => sketch.setOthersHidden(this.objectVisibility.currentState),
    };
    this.refreshModes();
    this.refreshProfiles();
  }

  get section(): Section {
    return section;
  }

  close(): void {}
}
