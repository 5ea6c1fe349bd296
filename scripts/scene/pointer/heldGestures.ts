import { inTurn } from '../../core/turns';
import type { InteractionEventName } from './interactionService';

const BEGINNINGS: readonly InteractionEventName[] = ['mousedown', 'dblclick', 'touchstart'];

/**
 * No gesture begins while a command still changes the scene: it would take hold of objects and a selection that are
 * about to be replaced. Each press waits for its own turn, with all that follows it: it may change the scene too.
 */
export function createGestureGate(): (name: InteractionEventName, dispatch: () => void) => void {
  let latest: (() => void)[] | undefined;
  return (name, dispatch) => {
    if (!BEGINNINGS.includes(name)) {
      if (latest) latest.push(dispatch);
      else dispatch();
      return;
    }
    const gesture = [dispatch];
    latest = gesture;
    const release = () => {
      if (latest === gesture) latest = undefined;
    };
    const turn = inTurn(() => {
      release();
      for (const event of gesture) event();
    });
    // Also when it was left out.
    if (turn) void turn.then(release);
  };
}
