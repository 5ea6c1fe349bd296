import { takesText } from './inputScope';

/** From the click into a field to the first digit, and from one digit to the next. */
const LONGEST_PAUSE = 1000;

/** Answers the function that tells whether somebody is in the middle of a number or a name. */
export function watchTyping(): () => boolean {
  let latestPress = Number.NEGATIVE_INFINITY;
  const notePress = () => {
    latestPress = performance.now();
  };
  // Fields keep some of their keys to themselves.
  for (const name of ['keydown', 'pointerdown']) window.addEventListener(name, notePress, true);
  return () => takesText(document.activeElement) && performance.now() - latestPress < LONGEST_PAUSE;
}
