import type { HandleSet } from '../../../kernel/gizmos/handles/handleSet';
import { returnOrigin } from '../../../kernel/gizmos/heldOrigin';
import { Services } from '../../core/services';
import type { Tool } from '../../tools/tool';
import { type StepParameters, updateRecordedDefaults } from '../stepParameters';
import { PanelPicks } from './panelPicks';
import { type Choice, isOriginPartAwaited } from './panelTutorial';

/** Where the nine places beside each other make a difference. */
const WITH_POSITIONS = ['move', 'rotate'];
const LAYERS = ['top', 'middle', 'bottom'];
const POSITIONS = ['frontLeft', 'front', 'frontRight', 'left', 'center', 'right', 'backLeft', 'back', 'backRight'];
const PARTS = ['originLayer', 'originPosition'] as const;

const engine = () => Services.objectTransformationsService;

const makeChoices = (kind: string, values: readonly string[]): Choice[] =>
  values.map((value) => ({
    value,
    label: Services.localizationService.tryResolveString(`transformation/${kind}/${value}`),
    highlighted: false,
  }));

interface Origin {
  layer: string;
  position: string;
}

/** The part of a panel that says where in the selection's box the gizmo stands. */
export abstract class PanelOrigin extends PanelPicks {
  readonly originLayers = makeChoices('layers', LAYERS);
  readonly originPositions = makeChoices('positions', POSITIONS);
  readonly hasPositions: boolean;
  /** "none" where the gizmo was placed by hand, as is the position. */
  originLayer: string;
  originPosition: string;
  /** What the choice goes back to. */
  #kept: Origin;
  #borrowed: Origin | undefined;
  /** The origin that a recorded lesson had told of before another was borrowed. */
  #taught: Partial<StepParameters> = {};

  constructor(tool: Tool, set: HandleSet) {
    super(tool, set);
    this.hasPositions = WITH_POSITIONS.includes(this.mode);
    const { layer = 'bottom', position = 'center' } = engine().getOriginPositionDescriptor() ?? {};
    this.#kept = { layer, position };
    this.originLayer = layer;
    this.originPosition = this.hasPositions ? position : 'center';
  }

  originChanged = (): void => {
    if (!this.#isAllowedByTutorial()) return;
    this.keepOrigin();
    this.#apply();
    Services.usageMonitor.toolFeatureUsed(this.tool, 'setOrigin', 'toolbar');
    const player = Services.tutorialModeService;
    if (!player.isTutorialMode()) return;
    player.validateParameters({ originLayer: this.originLayer, originPosition: this.originPosition });
    this.followTutorial();
  };

  abstract followTutorial(): void;

  /** Shows an origin that was set elsewhere. */
  showOrigin(layer: string, position: string): void {
    this.originLayer = layer;
    this.originPosition = position;
  }

  keepOrigin(): void {
    this.#borrowed = undefined;
    this.#taught = {};
    this.#kept = { layer: this.originLayer, position: this.originPosition };
  }

  restoreOrigin(): void {
    const { layer, position } = this.#borrowed ?? this.#kept;
    this.showOrigin(layer, position);
    if (layer !== 'none' || position !== 'none') {
      this.#apply();
      return;
    }
    returnOrigin(Services.mainService.getTransformations(), Services.threejsService.getSelectedObjects());
    this.measureAgain();
  }

  /** Until it is given back, or the user chooses another. */
  protected borrowOrigin(layer: string, position: string): void {
    const { originLayer, originPosition } = Services.transformationsService.getDefaultParameters() ?? {};
    this.#taught = { originLayer, originPosition };
    this.#borrowed = { layer, position };
    this.restoreOrigin();
    // The learner's origin follows by itself, too.
    updateRecordedDefaults({ originLayer: layer, originPosition: position });
  }

  protected giveOriginBack(): void {
    this.#borrowed = undefined;
    this.restoreOrigin();
    updateRecordedDefaults(this.#taught);
  }

  /** The gizmo goes back to the box, to the place that it had there before. */
  protected dropManualOrigin(): void {
    const controller = Services.mainService.getTransformations();
    if (!controller._manualPositionEnabled) return;
    controller.disableManualGizmoPosition();
    const origin = engine().getOriginPositionDescriptor();
    if (!origin) return;
    this.showOrigin(origin.layer, origin.position);
    this.keepOrigin();
    this.#apply();
  }

  #apply(): void {
    const [layer, position] = [this.originLayer, this.originPosition];
    if (layer === 'none' && position === 'none') return;
    Services.mainService.getTransformations().disableManualGizmoPosition();
    if (layer === 'none' || position === 'none') engine().changeSemiManualOriginSettings(layer, position);
    else engine().changeOriginSettings(`${layer}-${position}`);
    Services.mainService.updateHolder();
    this.measureAgain();
  }

  /** A part that the step does not ask for goes back to what it was. */
  #isAllowedByTutorial(): boolean {
    if (!Services.tutorialModeService.isTutorialMode()) return true;
    const before = { originLayer: this.#kept.layer, originPosition: this.#kept.position };
    const refused = PARTS.filter((part) => this[part] !== before[part] && !isOriginPartAwaited(part));
    for (const part of refused) this[part] = before[part];
    return refused.length === 0;
  }
}
