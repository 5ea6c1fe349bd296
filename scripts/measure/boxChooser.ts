import { Services } from '../core/services';
import { registerComponent } from '../ui/binding/registry';
import { registerWithTemplate } from '../ui/controls/controlTemplate';

const LAYERS = ['top', 'middle', 'bottom'];
const POSITIONS = ['frontLeft', 'front', 'frontRight', 'left', 'center', 'right', 'backLeft', 'back', 'backRight'];

interface PlaceRow {
  readonly value: string;
  readonly label: string;
  selected: boolean;
  highlighted: boolean;
}

/** One of 27 places on a box, as `<box-chooser choice="…">` offers them. Both parts are "none" for a place elsewhere. */
export class BoxChoice {
  readonly layers: readonly PlaceRow[];
  readonly positions: readonly PlaceRow[];
  isLayerLocked = false;
  isPositionLocked = false;

  /** The settings are the names under which tutorials know the two parts. */
  constructor(
    readonly layerSetting: string,
    readonly positionSetting: string,
    private readonly chosen: (setting: string) => void,
  ) {
    const { localizationService: texts } = Services;
    const makeRows = (kind: string, values: readonly string[]): PlaceRow[] =>
      values.map((value) => {
        const label = texts.tryResolveString(`transformation/${kind}/${value}`);
        return { value, label, selected: false, highlighted: false };
      });
    this.layers = makeRows('layers', LAYERS);
    this.positions = makeRows('positions', POSITIONS);
    this.show('bottom', 'center');
  }

  get layer(): string {
    return this.layers.find(({ selected }) => selected)?.value ?? 'none';
  }

  get position(): string {
    return this.positions.find(({ selected }) => selected)?.value ?? 'none';
  }

  show(layer = this.layer, position = this.position): void {
    for (const row of this.layers) row.selected = row.value === layer;
    for (const row of this.positions) row.selected = row.value === position;
  }

  readonly chooseLayer = ({ currentTarget }: Event): void => {
    if (!(currentTarget instanceof HTMLButtonElement)) return;
    this.show(currentTarget.name);
    this.chosen(this.layerSetting);
  };

  readonly choosePosition = ({ currentTarget }: Event): void => {
    if (!(currentTarget instanceof HTMLButtonElement)) return;
    this.show(undefined, currentTarget.name);
    this.chosen(this.positionSetting);
  };
}

registerWithTemplate('ui/tool-panel/box-chooser.html', (template) =>
  registerComponent('box-chooser', { template, initialize: (_, { choice }) => ({ choice }) }),
);
