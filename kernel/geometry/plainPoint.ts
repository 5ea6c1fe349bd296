import type { PlainPoint } from './contracts';

/** A copy without a class, as stored records keep points. */
export const plainPoint = ({ x, y, z }: PlainPoint): PlainPoint => ({ x, y, z });
