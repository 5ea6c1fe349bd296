import { THREEkv } from '../base/namespace';

/** The groups of plain functions for outlines and sketches; each function's module declares and adds it. */
export interface SvgUtilsMembers {}
export interface PlaneUtilsMembers {}
export interface EdgeUtilsMembers {}
export interface PolygonUtilsMembers {}
export interface ProfileGeometryUtilsMembers {}
export interface ContourUtilsMembers {}
export interface PathUtilsMembers {}
export interface SnapUtilsMembers {}
export interface IntersectionUtilsMembers {}

declare module '../base/namespace' {
  interface KernelMembers {
    SvgUtils: SvgUtilsMembers;
    PlaneUtils: PlaneUtilsMembers;
    EdgeUtils: EdgeUtilsMembers;
    PolygonUtils: PolygonUtilsMembers;
    ProfileGeometryUtils: ProfileGeometryUtilsMembers;
    ContourUtils: ContourUtilsMembers;
    PathUtils: PathUtilsMembers;
    SnapUtils: SnapUtilsMembers;
    IntersectionUtils: IntersectionUtilsMembers;
  }
}

THREEkv.SvgUtils = {} as SvgUtilsMembers;
THREEkv.PlaneUtils = {} as PlaneUtilsMembers;
THREEkv.EdgeUtils = {} as EdgeUtilsMembers;
THREEkv.PolygonUtils = {} as PolygonUtilsMembers;
THREEkv.ProfileGeometryUtils = {} as ProfileGeometryUtilsMembers;
THREEkv.ContourUtils = {} as ContourUtilsMembers;
THREEkv.PathUtils = {} as PathUtilsMembers;
THREEkv.SnapUtils = {} as SnapUtilsMembers;
THREEkv.IntersectionUtils = {} as IntersectionUtilsMembers;
