import { THREEkv } from '../base/namespace';
import { InstancedGeometry } from '../geometry/instanced/instancedGeometry';
import { turnByDegrees } from '../profile/contours/shapeMesh';
import { makeThreadAtOnce } from './screw';

/** A screw or a nut as callers make it by name: at once, as objects that become an ordinary geometry later. */
export class ScrewGeometry extends InstancedGeometry {
  constructor(
    radius: number,
    pitch: number,
    segments: number,
    rotations: number,
    topOffset: number,
    tipScale: number,
    tipSegments: number,
    threadScale: number,
    isNut = false,
    outsideEdges = 6,
    rotationX = 0,
    rotationY = 0,
    rotationZ = 0,
  ) {
    super();
    const lengths = { radius, pitch, segments, rotations, topOffset };
    const sizes = { ...lengths, tipScale, tipSegments, threadScale, outsideEdges };
    this.convertFromBufferGeometry(makeThreadAtOnce(sizes, isNut));
    // Only what is drawn: callers turn the vertices with `applyMatrixTopology`, which draws them anew.
    this.applyMatrix4(turnByDegrees(rotationX, rotationY, rotationZ));
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    ScrewGeometry: typeof ScrewGeometry;
  }
}

THREEkv.ScrewGeometry = ScrewGeometry;
