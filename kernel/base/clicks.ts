/** In pixels. */
const REACH = 4;

/** Whether so short a way from press to release was meant as a click: a hand that only clicks also slips a little. */
export const isClick = (wayX: number, wayY: number): boolean => Math.hypot(wayX, wayY) < REACH;
