/** The kernel's public members, each declared by the module that adds it. */
export interface KernelMembers {}

declare global {
  var THREEkv: KernelMembers;
}

/** The geometry kernel as services, scripts and tests reach it by name. */
export const THREEkv = {} as KernelMembers;
globalThis.THREEkv = THREEkv;
