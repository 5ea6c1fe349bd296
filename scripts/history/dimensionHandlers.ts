import { THREEkv } from '../../kernel/base/namespace';
import type { Dimension } from '../../kernel/dimension/contracts';
import type { SceneObject } from '../../kernel/geometry/contracts';
import '../../kernel/dimension/dimensionUtils';
import { Services } from '../core/services';
import type { AtomValues, PackedDimension } from './capturedValues';
import type { HandlerRow } from './predefinedUndoRedoHandlersProvider';
import { findObject, units } from './restoredObject';
import type { UndoRedoChangesAtom } from './undoAtom';

const announce = () => Services.eventManagerService.dimensionsAmountChanged();

const unpack = (data: PackedDimension | undefined, object: SceneObject): Dimension => {
  const dimension = data && THREEkv.DimensionUtils.unpackDimension(data, object, units());
  if (!dimension) throw new Error(`The recorded dimension of ${object.name} can't be read`);
  return dimension;
};

const indexOfDimension = (object: SceneObject, { dimensionId }: UndoRedoChangesAtom): number =>
  object.getDimensions().findIndex(({ uuid }) => uuid === dimensionId);

/** Calls back with the atom's dimension while its object has it. */
function withDimension(atom: UndoRedoChangesAtom, use: (dimension: Dimension, index: number) => unknown): void {
  const object = findObject(atom.objectId);
  const index = indexOfDimension(object, atom);
  const dimension = object.getDimensions()[index];
  if (dimension) use(dimension, index);
}

const entriesOf = (values: AtomValues) => Object.values(values.dimensionPackages ?? {});

/** Changes of the measures that are attached to objects. */
export const dimensionHandlers: readonly HandlerRow[] = [
  [
    'dimensionAdded',
    {
      prepareRedo: (atom, opposite) =>
        withDimension(atom, (dimension, index) => opposite.dimensionRemoved(dimension, index)),
      revertFunc({ objectId, dimensionId = '' }) {
        findObject(objectId).removeDimension(dimensionId);
        announce();
      },
    },
    { offloadDetector: false },
  ],
  [
    'dimensionsAdded',
    {
      prepareRedo: ({ objectId }, opposite) => void opposite.dimensionsRemovedFromObject(findObject(objectId)),
      revertFunc({ objectId }) {
        findObject(objectId).removeAllDimensions();
        announce();
      },
    },
    { offloadDetector: false },
  ],
  [
    'dimensionRemoved',
    {
      prepareRedo: ({ objectId, dimensionId = '', dimensionName }, opposite) =>
        void opposite.dimensionAdded({ _relatedObjectUUID: objectId, uuid: dimensionId, name: dimensionName }),
      revertFunc({ objectId, dimensionIndex = 0 }, { dimensionPackage }) {
        const object = findObject(objectId);
        const dimension = unpack(dimensionPackage, object);
        object.add(dimension);
        object.getDimensions().splice(dimensionIndex, 0, dimension);
        announce();
      },
    },
    { offloadDetector: false },
  ],
  [
    'dimensionsRemoved',
    {
      prepareRedo(atom, opposite) {
        const dimensions = entriesOf(atom.values as AtomValues).map(({ dimensionId, dimensionName }) => ({
          _relatedObjectUUID: atom.objectId,
          uuid: dimensionId,
          name: dimensionName,
        }));
        opposite.dimensionsAdded(findObject(atom.objectId), dimensions);
      },
      revertFunc({ objectId }, values) {
        const object = findObject(objectId);
        const dimensions = entriesOf(values).map((entry) => unpack(entry.package, object));
        object.removeAllDimensions();
        for (const dimension of dimensions) object.add(dimension);
        object.getDimensions().push(...dimensions);
        announce();
      },
    },
    { offloadDetector: false },
  ],
  [
    'dimensionUpdated',
    {
      prepareRedo: (atom, opposite) => withDimension(atom, (dimension) => opposite.dimensionUpdated(dimension)),
      revertFunc(atom, { dimensionPackage }) {
        const object = findObject(atom.objectId);
        const index = indexOfDimension(object, atom);
        if (index >= 0) {
          const dimension = unpack(dimensionPackage, object);
          object.removeDimension(atom.dimensionId ?? '');
          object.add(dimension);
          object.getDimensions().splice(index, 0, dimension);
        }
        announce();
      },
    },
    { offloadDetector: false },
  ],
];
