import { THREEkv } from './namespace';

/** The groups of plain functions in the kernel's namespace; each function's module declares and adds it. */
export interface GeometryUtilsMembers {}
export interface ObjectUtilsMembers {}
export interface FaceUtilsMembers {}
export interface MathUtilsMembers {}
export interface VertexUtilsMembers {}
export interface ExtendedGeometryUtilsMembers {}

declare module './namespace' {
  interface KernelMembers {
    GeometryUtils: GeometryUtilsMembers;
    ObjectUtils: ObjectUtilsMembers;
    FaceUtils: FaceUtilsMembers;
    MathUtils: MathUtilsMembers;
    VertexUtils: VertexUtilsMembers;
    ExtendedGeometryUtils: ExtendedGeometryUtilsMembers;
  }
}

THREEkv.GeometryUtils = {} as GeometryUtilsMembers;
THREEkv.ObjectUtils = {} as ObjectUtilsMembers;
THREEkv.FaceUtils = {} as FaceUtilsMembers;
THREEkv.MathUtils = {} as MathUtilsMembers;
THREEkv.VertexUtils = {} as VertexUtilsMembers;
THREEkv.ExtendedGeometryUtils = {} as ExtendedGeometryUtilsMembers;

type Functions<Members> = { [Name in keyof Members]?: Members[Name] };

/** Adds functions to a group; a module declares them in the group's interface first. */
export function publish<Members extends object>(group: Members, functions: Functions<Members>): void {
  Object.assign(group, functions);
}
