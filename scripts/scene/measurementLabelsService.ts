import type { Delegate } from '../core/delegate';
import { Services } from '../core/services';

/** One of the two small inputs near the pointer, as the page offers it to tools. */
export interface MeasurementLabelControls {
  /** A length shows the workspace units, a percentage "%", anything else "°". */
  show(kind: 'length' | 'percentage' | string, caption: string): void;
  hide(): void;
  enable(): void;
  disable(keepFocus?: boolean): void;
  focus(): void;
  setMin(value: number): void;
  setMax(value: number): void;
  /** Millimetres for lengths. */
  setValue(value: number): void;
  getValue(): number;
  /** Puts text there as if the user had typed it. */
  type(text: string): void;
  resetFlags(): void;
  isEnabled(): boolean;
  /** A typed value waits for Enter. */
  isEdited(): boolean;
  getLabelId(): string;
  getLabelTypeText(): string;
}

/** Told of each typed value, and without one when it doesn't count any more. */
type LabelListener = (value: number | undefined) => void;

/** Where the page's two measurement inputs and the tools that use them meet. */
interface MeasurementLabelsService {
  populateLabel1Controls(controls: MeasurementLabelControls): void;
  getLabel1Controls(): MeasurementLabelControls | undefined;
  subscribeForLabel1ValueChange(listener: LabelListener): void;
  unsubscribeFromLabel1ValueChange(listener: LabelListener): void;
  label1ValueChange(value: number | undefined): void;
  populateLabel2Controls(controls: MeasurementLabelControls): void;
  getLabel2Controls(): MeasurementLabelControls | undefined;
  subscribeForLabel2ValueChange(listener: LabelListener): void;
  unsubscribeFromLabel2ValueChange(listener: LabelListener): void;
  label2ValueChange(value: number | undefined): void;
}

declare module '../core/services' {
  interface ServiceMap {
    measurementLabelsService: MeasurementLabelsService;
  }
}

function makeLabel(listeners: Delegate<[value: number | undefined]>) {
  let controls: MeasurementLabelControls | undefined;
  return {
    populate(given: MeasurementLabelControls) {
      controls = given;
    },
    get: () => controls,
    subscribe: (listener: LabelListener) => listeners.add(listener),
    unsubscribe: (listener: LabelListener) => listeners.remove(listener),
    change: (value: number | undefined) => void listeners.call(undefined, value),
  };
}

Services.addFactory('measurementLabelsService', [
  'eventManagerService',
  ({ Delegate }) => {
    const first = makeLabel(new Delegate<[value: number | undefined]>());
    const second = makeLabel(new Delegate<[value: number | undefined]>());
    return {
      populateLabel1Controls: first.populate,
      getLabel1Controls: first.get,
      subscribeForLabel1ValueChange: first.subscribe,
      unsubscribeFromLabel1ValueChange: first.unsubscribe,
      label1ValueChange: first.change,
      populateLabel2Controls: second.populate,
      getLabel2Controls: second.get,
      subscribeForLabel2ValueChange: second.subscribe,
      unsubscribeFromLabel2ValueChange: second.unsubscribe,
      label2ValueChange: second.change,
    };
  },
]);
