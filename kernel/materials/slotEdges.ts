import type { RenderingMode } from '../base/constants';
import { PARAMETER, PARAMETERS_PER_SLOT } from './slotNumbers';

/** From now on the slot has edges whenever the view shows them. */
export function leaveEdgesToView(slotParameters: Float32Array, mode: RenderingMode): void {
  slotParameters[PARAMETER.wireframe] = mode === 'mesh' ? 0 : 1;
  slotParameters[PARAMETER.wireframeOfView] = 1;
}

/** For a slot that may come from another view. What its user has switched on stays; off stays only beside faces. */
export function fitEdgesToView(slotParameters: Float32Array, mode: RenderingMode): void {
  const holdsInView = slotParameters[PARAMETER.wireframe] === 1 || mode === 'combined';
  if (slotParameters[PARAMETER.wireframeOfView] || !holdsInView) leaveEdgesToView(slotParameters, mode);
}

export function switchEdges(slotParameters: Float32Array, shown: boolean, mode: RenderingMode): void {
  slotParameters[PARAMETER.wireframe] = shown ? 1 : 0;
  slotParameters[PARAMETER.wireframeOfView] = 0;
  fitEdgesToView(slotParameters, mode);
}

/** Earlier programs stored no mark. A slot without edges gets it, so that the view can show them. */
export function markStoredEdges(parameters: Float32Array): Float32Array {
  for (let at = 0; at < parameters.length; at += PARAMETERS_PER_SLOT) {
    if (!parameters[at + PARAMETER.wireframe]) parameters[at + PARAMETER.wireframeOfView] = 1;
  }
  return parameters;
}

/** A copy to compare: the same object in another view gives the same numbers. */
export function withoutViewEdges(parameters: Float32Array): Float32Array {
  const own = parameters.slice();
  for (let at = 0; at < own.length; at += PARAMETERS_PER_SLOT) {
    if (own[at + PARAMETER.wireframeOfView]) own[at + PARAMETER.wireframe] = 0;
  }
  return own;
}
