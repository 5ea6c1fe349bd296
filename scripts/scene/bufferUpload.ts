import { Camera, Mesh, MeshBasicMaterial, Scene, Sphere, WebGLRenderTarget } from 'three';
import { nextTurn } from '../../kernel/base/slices';
import { listDrawnBuffers } from '../../kernel/geometry/drawn/drawnBuffers';
import { Services } from '../core/services';

/** Smaller buffers go along with the frame that first needs them; in bytes. */
const LARGE = 1_000_000;

/** Draws nothing, yet the library uploads what it holds. */
const carrier = new Mesh(undefined, new MeshBasicMaterial({ visible: false }));
carrier.frustumCulled = false;
// Otherwise the library would measure the first buffer.
carrier.geometry.boundingSphere = new Sphere();
const scene = new Scene().add(carrier);
const camera = new Camera();
const nowhere = new WebGLRenderTarget(1, 1);

/** Hands large buffers to the graphics card one per turn: the first frame would wait for all of them. */
export async function uploadInTurns({ geometry, material }: Mesh): Promise<void> {
  for (const attribute of Object.values(listDrawnBuffers(geometry.attributes, material))) {
    if (attribute.array.byteLength < LARGE) continue;
    await nextTurn();
    const { renderer } = Services.rendererService;
    const target = renderer.getRenderTarget();
    carrier.geometry.setAttribute('position', attribute);
    renderer.setRenderTarget(nowhere);
    renderer.render(scene, camera);
    renderer.setRenderTarget(target);
    // Disposing the geometry would take the buffer back.
    carrier.geometry.deleteAttribute('position');
  }
}
