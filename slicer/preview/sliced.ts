import { Group } from 'three';
import { engineOriginOf } from '../objects/positions';
import type { SlicerEngine } from '../run/slicerEngine';
import type { SettingValue } from '../settings/expression';
import { reasonOf, showMessage } from '../state/messages';
import { ObservableValue, Subscriptions } from '../state/observables';
import { PreviewState, SlicerState } from '../state/states';
import { GeometryBuilder } from './geometryBuilder';
import type { Renderer } from './renderer';

export enum SlicedState {
  None,
  Preparing,
  Done,
}

/** The toolpaths of the last run. */
export class Sliced {
  readonly container = new Group();
  readonly slicedState = new ObservableValue(SlicedState.None);
  geometryBuilder: GeometryBuilder | undefined;
  simulationSpeed = 1;
  /** Metres of filament. */
  materialAmount: number | undefined;
  readonly #subscriptions = new Subscriptions();
  readonly #printerValues: Record<string, SettingValue>;
  #previewState = PreviewState.Solid;

  constructor(
    readonly renderer: Renderer,
    run: SlicerEngine,
    printerValues: Record<string, SettingValue>,
  ) {
    this.#printerValues = printerValues;
    renderer.rotatedScene.add(this.container);
    this.#subscriptions.add(run.slicerState, () => this.#follow(run.slicerState.get()));
    this.#subscriptions.add(run.onLayer, (layer) => this.geometryBuilder?.addLayer(layer));
    this.#subscriptions.add(run.onPrintTimeMaterialEstimates, ({ material }) => {
      this.materialAmount = material;
    });
    this.#subscriptions.add(this.slicedState, () => this.update());
  }

  destructor(): void {
    this.#subscriptions.end();
    this.#dropBuilder();
  }

  setPreviewState(state: PreviewState): void {
    this.#previewState = state;
    this.update();
  }

  update(): void {
    this.container.visible = this.#previewState === PreviewState.Sliced && this.slicedState.get() === SlicedState.Done;
    this.renderer.render3D();
  }

  #follow(state: SlicerState): void {
    if (state === SlicerState.Done && this.geometryBuilder) {
      void this.#prepare(this.geometryBuilder);
      return;
    }
    this.#dropBuilder();
    if (state !== SlicerState.Slicing) return;
    this.#placeContainer();
    this.geometryBuilder = new GeometryBuilder();
    this.geometryBuilder.initialize();
  }

  /** For each run anew: a variance may have given the printer another size, from whose corner the engine counts. */
  #placeContainer(): void {
    this.container.position.copy(engineOriginOf(this.#printerValues));
  }

  #dropBuilder(): void {
    this.geometryBuilder?.dispose();
    this.geometryBuilder = undefined;
    this.slicedState.set(SlicedState.None);
  }

  async #prepare(builder: GeometryBuilder): Promise<void> {
    this.slicedState.set(SlicedState.Preparing);
    try {
      await builder.finalize();
      this.container.add(builder.object);
      this.slicedState.set(SlicedState.Done);
    } catch (failure) {
      this.#dropBuilder();
      showMessage(`The preview could not be made: ${reasonOf(failure)}. The G-code can still be saved.`);
    }
  }
}
