import { Component, type ReactNode } from 'react';
import { reasonOf } from '../state/messages';

export function DeadEnd({ text }: { text: string }) {
  return (
    <main className="dead-end">
      <p>{text}</p>
      <a href={ALL_PRINTERS}>All printers</a>
    </main>
  );
}

/** Without WebGL, above all, the screen cannot be made; all of the page would go with it. */
export class Guarded extends Component<{ children: ReactNode }, { reason?: string }> {
  override state: { reason?: string } = {};

  static getDerivedStateFromError = (failure: unknown) => ({ reason: reasonOf(failure) });

  override render() {
    const { reason } = this.state;
    return reason === undefined ? this.props.children : <DeadEnd text={`The slicer cannot be shown: ${reason}`} />;
  }
}
