import { THREEkv } from '../base/namespace';
import { BendGizmos } from './bendGizmos';
import { CubeSelectionGizmos } from './cubeSelectionGizmos';
import { ExtrusionGizmos } from './extrusionGizmos';
import { FlattenGizmos } from './flattenGizmos';
import { InflateGizmos } from './inflateGizmos';
import { LocalAxes } from './localAxes';
import { MoveGizmos } from './moveGizmos';
import { RotationGizmos } from './rotationGizmos';
import { ScaleGizmos } from './scaleGizmos';
import { SkewGizmos } from './skewGizmos';
import { TaperGizmos } from './taperGizmos';
import { TwistGizmos } from './twistGizmos';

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

declare module '../base/namespace' {
  interface KernelMembers extends Readonly<typeof gizmoClasses> {}
}

Object.assign(THREEkv, gizmoClasses);
