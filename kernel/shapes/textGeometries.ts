import type { PathObject } from '../algorithms/pathObject';
import { THREEkv } from '../base/namespace';
import { Geometry } from '../geometry/geometry';
import type { IntersectionPlane } from '../geometry/intersectionPlane';
import type { PathSet } from '../profile/outlines/paths';
import { extrudeLetters, gatherLetters, layOutLetters, makeReadingPlane } from './lettering';
import { type Placement, turnOf, writeFacesAtOnce } from './shapeWriter';
import { FACING, layLettersOnPath, type TextOnPath } from './textOnPath';

/** A straight text as callers make it by name: at once, in a font that is loaded already. */
class TextGeometry extends Geometry {
  constructor(
    text: string,
    font: string,
    height: number,
    depth: number,
    smoothness: number,
    spacing: number,
    fillFront: boolean,
    fillBack: boolean,
    ...placement: Placement
  ) {
    super();
    const outlines = this.generateLetterPaths(text, font, height, smoothness, spacing);
    const letters = extrudeLetters(outlines, makeReadingPlane(), { depth, fillFront, fillBack });
    writeFacesAtOnce(this, ...gatherLetters(letters ? [letters] : []), turnOf(placement));
  }

  generateLetterPaths(text: string, font: string, height: number, smoothness: number, spacing: number): PathSet {
    return layOutLetters(text, { font, height, smoothness, spacing }).flatMap(({ outlines }) => outlines);
  }
}

/** The same along the first of the paths. */
class FollowPathTextGeometry extends Geometry {
  constructor(
    text: string,
    font: string,
    height: number,
    depth: number,
    smoothness: number,
    spacing: number,
    fillFront: boolean,
    fillBack: boolean,
    keepOriginalSize: boolean,
    rangeStart: number,
    rangeEnd: number,
    position: number,
    placement: TextOnPath['placement'],
    reverse: boolean,
    tangent: boolean,
    [path]: readonly (Pick<PathObject, 'closedPath' | 'totalDistance'> & Required<Pick<PathObject, 'initPoints'>>)[],
    direction: string,
    plane?: IntersectionPlane,
  ) {
    super();
    const facing = FACING[direction] ?? plane?._normal.clone().negate() ?? FACING['Bottom / Top'];
    const place = { placement, keepOriginalSize, rangeStart, rangeEnd, position, reverse, tangent, facing };
    const letters = layLettersOnPath(
      text,
      { font, height, smoothness, spacing },
      { depth, fillFront, fillBack },
      { path: { ...path, points: path.initPoints }, ...place },
    );
    writeFacesAtOnce(this, ...gatherLetters(letters), [0, 0, 0]);
  }
}

const classes = { TextGeometry, FollowPathTextGeometry };

declare module '../base/namespace' {
  interface KernelMembers extends Readonly<typeof classes> {}
}

Object.assign(THREEkv, classes);
