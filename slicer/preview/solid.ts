import { DoubleSide, MeshPhongMaterial, type Vector3 } from 'three';
import type { ObjectsManager } from '../objects/objectsManager';
import { Positions } from '../objects/positions';
import type { SlicerObject } from '../objects/slicerObject';
import type { SettingValue } from '../settings/expression';
import { showMessage } from '../state/messages';
import { ObservableValue, Subscriptions } from '../state/observables';
import { PreviewState } from '../state/states';
import { pickObject, pickSurfaceNormal } from './picking';
import type { Renderer } from './renderer';

const OBJECT_COLOR = 0x7ebde6;
const SELECTED_OBJECT_COLOR = 0x75b0d6;
const SELECTION_PRIORITY = 100;
const ROUNDING = 1e-6;

/** The objects on the plate, to be selected and placed. */
export class Solid {
  readonly positions = new Map<SlicerObject, Positions>();
  readonly selected = new ObservableValue<Positions | undefined>(undefined);
  readonly #subscriptions = new Subscriptions();
  readonly #printerValues: Record<string, SettingValue>;
  #previewState = PreviewState.Solid;

  constructor(
    readonly renderer: Renderer,
    readonly objectsManager: ObjectsManager,
    printerValues: Record<string, SettingValue>,
  ) {
    this.#printerValues = printerValues;
    this.#subscriptions.add(objectsManager.onAdd, (objects) => this.#add(objects));
    this.#subscriptions.add(objectsManager.onRemove, (objects) => this.#remove(objects));
    this.#subscriptions.add(objectsManager.onUpdate, () => renderer.render3D());
    this.#subscriptions.add(objectsManager.onSelect, () => this.#show());
    renderer.addEventListener('click', this.#onClick, SELECTION_PRIORITY);
    this.#add(objectsManager.objects);
  }

  destructor(): void {
    this.#subscriptions.end();
    this.renderer.removeEventListener('click', this.#onClick);
  }

  setPreviewState(state: PreviewState): void {
    this.#previewState = state;
    if (state === PreviewState.Sliced && this.objectsManager.selected) this.objectsManager.deselect();
    this.#show();
  }

  pick(event: MouseEvent): SlicerObject | undefined {
    return pickObject(this.renderer, this.objectsManager.objects, event);
  }

  pickNormal(event: MouseEvent): Vector3 | undefined {
    const { selected } = this.objectsManager;
    return selected ? pickSurfaceNormal(this.renderer, selected, event) : undefined;
  }

  readonly #onClick = (event: MouseEvent): boolean => {
    if (this.#previewState !== PreviewState.Solid) return false;
    const picked = this.pick(event);
    if (picked && picked !== this.objectsManager.selected) this.objectsManager.select(picked);
    // The second half of a double click takes nothing back.
    else if (event.detail < 2) this.objectsManager.deselect();
    return true;
  };

  #add(objects: readonly SlicerObject[]): void {
    const shrunk: string[] = [];
    for (const object of objects) {
      const { x: askedScale } = object.object.scale;
      this.renderer.rotatedScene.add(object.object);
      this.positions.set(object, new Positions(object, this.#printerValues));
      const { x: scale } = object.object.scale;
      if (scale < askedScale * (1 - ROUNDING) && this.objectsManager.tellsNews(object, scale))
        shrunk.push(`${object.name} to ${Number((100 * scale).toPrecision(3))} %`);
    }
    if (shrunk.length > 0) showMessage(`Too large for the printer, and scaled down to fit: ${shrunk.join(', ')}.`);
    this.#show();
  }

  #remove(objects: readonly SlicerObject[]): void {
    for (const object of objects) {
      object.object.removeFromParent();
      this.positions.delete(object);
      object.dispose();
    }
    this.renderer.render3D();
  }

  #show(): void {
    const { objects, selected } = this.objectsManager;
    this.selected.set(selected ? this.positions.get(selected) : undefined);
    for (const object of objects) {
      object.object.visible = this.#previewState === PreviewState.Solid;
      for (const { material } of object.meshes) {
        if (!(material instanceof MeshPhongMaterial)) continue;
        // The facets are what gets printed, whatever normals the file brings.
        material.setValues({
          side: DoubleSide,
          flatShading: true,
          color: object === selected ? SELECTED_OBJECT_COLOR : OBJECT_COLOR,
        });
      }
    }
    this.renderer.render3D();
  }
}
