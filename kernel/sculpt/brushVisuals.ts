/*
 * Draws the brush cursor: a ring laid on the surface at the picked point, a marker at its centre
 * and a second marker at the mirrored point. Each call of displaySelectionCircle places them anew
 * from pickings that must already have been made; without a picked mesh the whole group is hidden.
 */
import { BufferGeometry, LineBasicMaterial, LineLoop, Mesh, MeshBasicMaterial, SphereGeometry, Vector3 } from 'three';
import { HiddenObject3D } from '../geometry/hiddenObject3D';
import type { ViewCamera } from '../scene/viewCamera';
import type { Picking } from './picking';

const CIRCLE_RADIUS = 50;
const CIRCLE_SEGMENTS = 64;
const ON_TOP = { transparent: true, depthTest: false };

const lookedAt = new Vector3();

function makeCircle(): LineLoop {
  // The points stop one step short of the full turn, since LineLoop draws the closing side itself.
  const points = Array.from({ length: CIRCLE_SEGMENTS }, (_, point) => {
    const angle = (2 * Math.PI * point) / CIRCLE_SEGMENTS;
    return new Vector3(Math.cos(angle), Math.sin(angle), 0).multiplyScalar(CIRCLE_RADIUS);
  });
  return new LineLoop(
    new BufferGeometry().setFromPoints(points),
    new LineBasicMaterial({ color: 0x000000, ...ON_TOP }),
  );
}

const makeMarker = () =>
  new Mesh(new SphereGeometry(1.5, 32, 8), new MeshBasicMaterial({ color: 0xff4444, wireframe: true, ...ON_TOP }));

/**
 * In perspective the scale grows with the distance, so the marker looks about equally large: with
 * a workspace of 400, a point 840 away gets 2, and the cap is 8. Otherwise zoom 1 gives about 1.43
 * and zoom 2 a quarter of that.
 */
function markerSize(camera: ViewCamera, point: Vector3): number {
  const largest = camera._workspaceSize / 80 + 3;
  if (camera.inPerspectiveMode) return Math.min(camera.position.distanceTo(point) / 420, largest);
  return Math.min(((camera._workspaceSize / 700) * 400) / (camera.zoom ** 2 * 160), 4 * largest);
}

/** The brush's outline on the surface, and the marks of its centre and of that centre's mirror image. */
export class BrushVisuals extends HiddenObject3D {
  readonly _selectionCircle = makeCircle();
  readonly _selectionCube = makeMarker();
  readonly _symSelectionCube = makeMarker();

  constructor() {
    super();
    this.add(this._selectionCircle, this._selectionCube, this._symSelectionCube);
    for (const child of this.children) child.renderOrder = 1;
    this.visible = false;
  }

  displaySelectionCircle(camera: ViewCamera, picking: Picking, mirrored: Picking | undefined): void {
    const mesh = picking.getMesh();
    this.visible = mesh !== undefined;
    if (!mesh) return;
    const { _selectionCircle: circle, _selectionCube: marker, _symSelectionCube: mirrorMarker } = this;
    const point = circle.position.copy(picking.getIntersectionPoint()).applyMatrix4(mesh.matrixWorld);
    circle.scale.setScalar(picking.getLocalRadius() / CIRCLE_RADIUS);
    // The ring is built facing +z, which lookAt turns along the normal. The sum needs a scratch
    // vector because point is circle.position itself.
    circle.lookAt(lookedAt.copy(point).add(picking.computePickedNormal() ?? camera.up));
    marker.position.copy(point);
    marker.scale.setScalar(markerSize(camera, point));
    mirrorMarker.visible = mirrored?.getMesh() !== undefined;
    mirrorMarker.scale.copy(marker.scale);
    if (mirrored) mirrorMarker.position.copy(mirrored.getIntersectionPoint()).applyMatrix4(mesh.matrixWorld);
  }
}
