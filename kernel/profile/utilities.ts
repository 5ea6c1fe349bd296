import { THREEkv } from '../base/namespace';

/** The groups of plain functions for outlines and sketches; each function's module declares and adds it. */
export interface SvgUtilsMembers {}
export interface PlaneUtilsMembers {}
export interface EdgeUtilsMembers {}
export interface PolygonUtilsMembers {}
export interface ProfileGeometryUtilsMembers {}

declare module '../base/namespace' {
  interface KernelMembers {
    SvgUtils: SvgUtilsMembers;
    PlaneUtils: PlaneUtilsMembers;
    EdgeUtils: EdgeUtilsMembers;
    PolygonUtils: PolygonUtilsMembers;
    ProfileGeometryUtils: ProfileGeometryUtilsMembers;
  }
}

THREEkv.SvgUtils = {} as SvgUtilsMembers;
THREEkv.PlaneUtils = {} as PlaneUtilsMembers;
THREEkv.EdgeUtils = {} as EdgeUtilsMembers;
THREEkv.PolygonUtils = {} as PolygonUtilsMembers;
THREEkv.ProfileGeometryUtils = {} as ProfileGeometryUtilsMembers;
