/*
 * Adds the handle classes to the `THREEkv` namespace object, and the same members to its type, so
 * that other code can reach them there.
 */
import { THREEkv } from '../base/namespace';
import { BendGizmos } from './handles/bendGizmos';
import { CubeSelectionGizmos } from './handles/cubeSelectionGizmos';
import { ExtrusionGizmos } from './handles/extrusionGizmos';
import { FlattenGizmos } from './handles/flattenGizmos';
import { InflateGizmos } from './handles/inflateGizmos';
import { LocalAxes } from './handles/localAxes';
import { MoveGizmos } from './handles/moveGizmos';
import { RotationGizmos } from './handles/rotationGizmos';
import { ScaleGizmos } from './handles/scaleGizmos';
import { SkewGizmos } from './handles/skewGizmos';
import { TaperGizmos } from './handles/taperGizmos';
import { TwistGizmos } from './handles/twistGizmos';

const gizmoClasses = {
  BendGizmos,
  CubeSelectionGizmos,
  ExtrusionGizmos,
  FlattenGizmos,
  InflateGizmos,
  LocalAxes,
  MoveGizmos,
  RotationGizmos,
  ScaleGizmos,
  SkewGizmos,
  TaperGizmos,
  TwistGizmos,
};

/**
 * The members are read off the object above, so a class added there is typed here without a second
 * list.
 */
declare module '../base/namespace' {
  interface KernelMembers extends Readonly<typeof gizmoClasses> {}
}

// Runs when the module is evaluated, so it has to be imported before the classes are used through
// the namespace.
Object.assign(THREEkv, gizmoClasses);
