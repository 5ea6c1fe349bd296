import { Vector3 } from 'three';
import type { Transformations } from '../../../kernel/gizmos/transformations';

const isVector = (value: unknown): value is Vector3 => value instanceof Vector3;

/** Remembers the members of a record: vectors by value, the rest by reference. */
function remember(record: object): () => void {
  const before = Object.entries(record).map(([name, value]): [string, unknown, Vector3 | undefined] => [
    name,
    value,
    isVector(value) ? value.clone() : undefined,
  ]);
  return () => {
    for (const [name, value, copy] of before) {
      if (isVector(value) && copy) value.copy(copy);
      else Reflect.set(record, name, value);
    }
  };
}

/** Lends the controller of all transformations; answers what gives it back as it was. */
export function borrowController(controller: Transformations): () => void {
  const { _parameters, _regionParameters: region } = controller;
  const mode = controller.getSelectionMode();
  const origin = controller._origin.clone();
  const dimensions = [...controller._modeMap.values()].map(({ _dimensions }) => ({ _dimensions }));
  const restores = [_parameters, region, ...dimensions].map(remember);
  // Many hold on to the list, so it can't be exchanged.
  const picked = [...region._verticesToTransform];
  return () => {
    for (const restore of restores) restore();
    region._verticesToTransform.splice(0, region._verticesToTransform.length, ...picked);
    controller._origin.copy(origin);
    controller.setSelectionMode(mode);
  };
}
