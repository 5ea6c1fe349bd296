import type { RenderingMode } from '../../kernel/base/constants';
import { Services } from '../core/services';
import { text, warn } from '../core/texts';

export interface RenderingButton {
  name: string;
  iconClass: string;
  isActive: boolean;
  isEnabled: boolean;
  buttonId: string;
  isHightlightedByTutorial: boolean;
  modeName: string;
  /** What the button does, in a word; shown as hover tip. */
  tooltipText: string;
  helperText: string;
  click(): void;
}

function refuse(key: string, values: object): false {
  warn(key, values);
  return false;
}

function makeButton(
  more: Pick<RenderingButton, 'name' | 'iconClass' | 'buttonId' | 'modeName' | 'tooltipText' | 'click'>,
  helper: string,
): RenderingButton {
  return { isActive: false, isEnabled: true, isHightlightedByTutorial: false, helperText: text(helper), ...more };
}

function makeModeButton(mode: RenderingMode, name: string, tip: string, hotKey: string, helper: string) {
  return makeButton(
    {
      name,
      iconClass: `crv-icon-selection-${mode}`,
      buttonId: mode,
      modeName: mode,
      tooltipText: `${tip} ${Services.hotKeysService.getHotkeyTextById(hotKey)}`.trim(),
      click: () => void Services.sceneViewService.tryActivateRenderMode(mode, 'rightPanel'),
    },
    helper,
  );
}

interface Switch {
  buttonId: string;
  modeName: string;
  name: string;
  iconClass: string;
  helper: string;
  /** What the next press will do: while on, and while off. */
  labels: readonly [on: string, off: string];
  purpose: string;
  action: string;
  apply(on: boolean): void;
  usage?: string;
}

const SWITCHES: readonly Switch[] = [
  {
    buttonId: 'flatSmoothRendering',
    modeName: 'smooth',
    name: 'Smooth',
    iconClass: 'crv-icon-smooth',
    helper: 'scene/smooth/smoothHelperText',
    labels: ['Flat', 'Smooth'],
    purpose: 'smooth rendering',
    action: 'Set rendering mode',
    apply: (on) => Services.threejsService.setSmoothRenderingState(on),
    usage: 'Smooth',
  },
  {
    buttonId: 'cullingMode',
    modeName: 'culling',
    name: 'Culling',
    iconClass: 'crv-icon-backface-culling',
    helper: 'scene/culling/cullingHelperText',
    labels: ['No Culling', 'Back Face Culling'],
    purpose: 'back face culling',
    action: 'Set culling mode',
    apply: (on) => Services.threejsService.setCullingRenderingState(on),
  },
  {
    buttonId: 'coloringMode',
    modeName: 'coloring',
    name: 'Back Face Coloring',
    iconClass: 'crv-icon-face-culling',
    helper: 'scene/backFaceColoring/backFaceColoringHelperText',
    labels: ['No Coloring', 'Back Face Coloring'],
    purpose: 'back face coloring',
    action: 'Set coloring mode',
    apply: (on) => Services.threejsService.setColoringRenderingState(on),
  },
];

/** Flips one way of drawing; false when the tool in use or a tutorial refuses. */
type Toggle = (calledByTutorial?: boolean) => boolean;

function makeSwitch(kind: Switch): { button: RenderingButton; toggle: Toggle } {
  const labelOf = (on: boolean) => kind.labels[on ? 0 : 1];
  const toggle: Toggle = (calledByTutorial = false) => {
    const { toolsAPI, tutorialModeService: player, tutorialRecordService: recorder } = Services;
    if (toolsAPI.isRenderingModeChangeBlocked()) {
      const toolName = toolsAPI.activeTool()?.getName();
      return refuse('messages/renderingModeChangingBlockedByTool', { toolName });
    }
    const { buttonId, purpose, action } = kind;
    const { isActive } = button;
    if (recorder.getTutorialRecordingStatus() && !calledByTutorial) {
      const description = `${isActive ? 'disable' : 'enable'} ${purpose}`;
      recorder.recordPressButton(buttonId, labelOf(isActive), description, undefined, 'renderingSetting');
    }
    const isPlaying = player.isTutorialMode() && !calledByTutorial;
    if (isPlaying && !player.isButtonPressAvailable(buttonId)) {
      return refuse('messages/tutorials/actionBlockedByTutorial', { action });
    }
    button.isActive = !isActive;
    kind.apply(button.isActive);
    button.tooltipText = labelOf(button.isActive);
    if (kind.usage) Services.usageMonitor.rightPanelUsed('toggleRenderingMode', button.isActive, kind.usage);
    Services.eventManagerService.File.Scene.RefreshSceneGraph.broadcast();
    if (isPlaying) player.validateButtonPress(buttonId);
    return true;
  };
  const { name, iconClass, buttonId, modeName, helper } = kind;
  const tooltipText = labelOf(false);
  const button = makeButton({ name, iconClass, buttonId, modeName, tooltipText, click: () => void toggle() }, helper);
  return { button, toggle };
}

/** How all objects are drawn: three modes of which one holds, and three switches of their own. */
export class RenderingBar {
  readonly buttons: RenderingButton[];
  readonly #modes = [
    makeModeButton('mesh', 'Mesh', 'Solid', 'renderMesh', 'scene/mesh/meshHelperText'),
    makeModeButton('wireframe', 'Wireframe', 'Wireframe', 'renderWireframe', 'scene/wireframe/wireframeHelperText'),
    makeModeButton(
      'combined',
      'Mesh + Wireframe',
      'Solid + Wireframe',
      'renderCombined',
      'scene/wireframeAndMesh/wireframeHelperText',
    ),
  ];
  readonly #switches = SWITCHES.map(makeSwitch);

  constructor(mode: string) {
    this.buttons = [...this.#modes, ...this.#switches.map(({ button }) => button)];
    this.showMode(mode);
    const [smooth, culling, coloring] = this.#switches.map(({ toggle }) => toggle);
    if (!smooth || !culling || !coloring) return;
    for (const name of ['tutorialRecordService', 'tutorialService'] as const) {
      Services[name].populateRenderingModesTogglers(smooth, culling, coloring);
    }
  }

  showMode(mode: string): void {
    for (const button of this.#modes) button.isActive = button.modeName === mode;
  }

  /** The tool search asks for a way of drawing by its name. */
  useByName(name: string): void {
    if (name === 'wireframe' || name === 'combined') {
      Services.sceneViewService.tryActivateRenderMode(name, 'searchTool');
    } else if (name !== 'coloring') {
      this.#switches.find(({ button }) => button.modeName === name)?.toggle();
    }
  }

  /** Answers whether a playing tutorial asks for one of the buttons. */
  highlightForTutorial(): boolean {
    const { tutorialModeService } = Services;
    for (const button of this.buttons) {
      button.isHightlightedByTutorial = tutorialModeService.isButtonPressAvailable(button.buttonId);
    }
    return this.buttons.some((button) => button.isHightlightedByTutorial);
  }
}
