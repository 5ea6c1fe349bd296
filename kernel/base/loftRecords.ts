export interface LoftPoint {
  x: number;
  y: number;
  z: number;
}

/** A piece of an outline or a rail: a straight line, an arc through three points, or a curve through all of them. */
export interface LoftCurve {
  name: string;
  objectUUID: string;
  /** Its element in its sketch; -1 for a line of a mesh. */
  regionId: number;
  vertices: LoftPoint[];
  type: 'line' | 'arc' | 'spline';
}

/** The curve and the point in it, on either side. */
export interface ProfileRailContact {
  profile: [curve: number, point: number];
  rail: [curve: number, point: number];
}

/** The order for the mesher, as the file "settings.json". */
export interface ParametricLoftSettings {
  profiles: { curves: LoftCurve[]; smooth: boolean }[];
  /** Each with its contacts, outline by outline. */
  rails: { curves: LoftCurve[]; map: ProfileRailContact[][] }[];
  sewing_tolerance: number;
  uselocalh: number;
  maxh: number;
  minh: number;
  fineness: number;
  grading: number;
  elementsperedge: number;
  elementspercurve: number;
  closeedgeenable: number;
  closeedgefact: number;
  minedgelenenable: number;
  minedgelen: number;
  second_order: number;
  quad_dominated: number;
  optsurfmeshenable: number;
  optvolmeshenable: number;
  optsteps_2d: number;
  optsteps_3d: number;
  invert_tets: number;
  invert_trigs: number;
  check_overlap: number;
  check_overlapping_boundary: number;
  uniform_refinement: boolean;
  max_degree: number;
  max_segments: number;
  fillFirst: boolean;
  fillLast: boolean;
  isLoftClosed: boolean;
  isProfilesClosed: boolean;
}

/** What the mesher is at. */
export type LoftStage = 'outlines' | 'surface' | 'caps';

/** File names with their bytes. */
export type LoftFiles = Record<string, Uint8Array>;
