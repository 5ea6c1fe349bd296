import { THREEkv } from '../base/namespace';

/** Makers and helpers of materials; each module declares and adds its own. */
export interface MaterialUtilsMembers {}

declare module '../base/namespace' {
  interface KernelMembers {
    MaterialUtils: MaterialUtilsMembers;
  }
}

export const MaterialUtils = {} as MaterialUtilsMembers;
THREEkv.MaterialUtils = MaterialUtils;
