import { warn } from '../core/texts';
import type { ToolSession, ToolTarget } from '../tools/explicitSaveTool';
import { hasParts } from './csg/groupParts';

/** Before solids get new faces: what the tool can't promise, each at most once. */
export function warnOfLosses({ tool, targets }: Pick<ToolSession<unknown>, 'tool' | 'targets'>): void {
  const isBroken = ({ original }: ToolTarget) => original.isMesh() && !original.hasCorrectEdgeStructure();
  if (targets.some(isBroken)) warn('messages/nonManifoldEdges', { toolName: tool.getName() });
  if (targets.some(({ object }) => hasParts(object))) warn('messages/groupsWillBeLost');
}
