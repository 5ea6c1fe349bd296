import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { HeldSettings } from '../../tools/heldSettings';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { lowestOffset, type MirrorBox, type MirrorSettings, type MirrorSide } from './mirrorMath';

export type MirrorFields = HeldSettings<MirrorSettings>;

const SIDE_LABELS: Record<MirrorSide, string> = {
  front: 'Front',
  back: 'Back',
  top: 'Top',
  bottom: 'Bottom',
  left: 'Left',
  right: 'Right',
};
/** Without a copy, both sides of a pair give the same. */
const PAIR_OF = { front: 'front', back: 'front', top: 'top', bottom: 'top', left: 'left', right: 'left' } as const;
export const PAIR_LABELS = { front: 'Back / Front', top: 'Bottom / Top', left: 'Left / Right' };

/** The plane lies against the objects, and upright. */
const UNMOVED = { offset: 0, rotateX: 0, rotateY: 0 };

export function offerModes(fields: MirrorFields): void {
  fields.setChoices('mirrorMode', [
    ['plane', text('mirror/plane')],
    ['line', text('mirror/line')],
    ['point', text('mirror/point')],
  ]);
  fields.setChoices('edgeMode', [
    ['choose', text('mirror/choose')],
    ['draw', text('mirror/draw')],
  ]);
}

export function offerDirections(fields: MirrorFields, hasCustomPlane: boolean): void {
  const sides = Object.entries(fields.read().createCopy ? SIDE_LABELS : PAIR_LABELS);
  fields.setChoices('direction', hasCustomPlane ? [...sides, ['custom', text('mirror/customPlane')]] : sides);
}

export function limitFields(fields: MirrorFields, box: MirrorBox): void {
  const gridSize = Services.mainService.getGridSize();
  const min = lowestOffset(fields.read().direction, box, gridSize);
  fields.setLimits({
    offset: { min, max: gridSize, decimals: 2, isLength: true },
    rotateX: { min: -90, max: 90, unit: '°' },
    rotateY: { min: -90, max: 90, unit: '°' },
  });
}

export function chooseCustomPlane(fields: MirrorFields): void {
  if (!isTutorialPlaying()) fields.write(UNMOVED);
  fields.write({ direction: 'custom' });
}

/** What follows from the setting that the user has changed since `known`. */
export function adaptFields(fields: MirrorFields, known: MirrorSettings): void {
  const { createCopy, direction } = fields.read();
  if (known.createCopy && !createCopy && direction !== 'custom') fields.write({ direction: PAIR_OF[direction] });
  if (direction !== known.direction && createCopy && !isTutorialPlaying()) fields.write(UNMOVED);
}
