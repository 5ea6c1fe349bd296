import { PLAIN_LINE_COLOR, PLAIN_LINES } from '../../../kernel/base/constants';

/** Of new sketches, and of what is not drawn yet: both are to be seen on the background. */
export function readSketchColors(): { lines: number; preview: number } {
  const lines = PLAIN_LINE_COLOR.getHex();
  return { lines, preview: lines === PLAIN_LINES.onDark ? 0xdddddd : 0x000000 };
}
