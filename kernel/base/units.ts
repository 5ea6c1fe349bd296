/** For showing a length. It is rounded, so it is not quite the inverse of the factor below. */
export const INCHES_PER_MILLIMETRE = 0.03937;

/** For taking in a length that was typed in inches. */
export const MILLIMETRES_PER_INCH = 25.4;
