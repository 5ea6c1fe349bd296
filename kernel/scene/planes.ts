import { THREEkv } from '../base/namespace';

/** The workspace's back wall, side wall and floor. */
export type PlaneName = 'XY' | 'YZ' | 'XZ';

declare module '../base/namespace' {
  interface KernelMembers {
    XY: 'XY';
    YZ: 'YZ';
    XZ: 'XZ';
  }
}

THREEkv.XY = 'XY';
THREEkv.YZ = 'YZ';
THREEkv.XZ = 'XZ';

/** The order of every per-plane list. */
export const PLANE_NAMES = ['XY', 'YZ', 'XZ'] as const satisfies readonly PlaneName[];
