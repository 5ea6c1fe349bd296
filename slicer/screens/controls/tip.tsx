import { computePosition, flip, offset, shift } from '@floating-ui/dom';
import { type ReactNode, useState } from 'react';
import { createPortal } from 'react-dom';

const DISTANCE = 6;

interface TipProps {
  /** Without a text there is no tip. */
  text: string | null;
  className?: string;
  children: ReactNode;
}

/** Shows a text to the right of its content while the pointer is over that, and keeps it inside the window. */
export function Tip({ text, className, children }: TipProps) {
  const [anchor, setAnchor] = useState<Element>();
  const place = (box: HTMLElement | null) => {
    if (!anchor || !box) return;
    const middleware = [offset(DISTANCE), flip(), shift({ padding: DISTANCE, crossAxis: true })];
    void computePosition(anchor, box, { placement: 'right', strategy: 'fixed', middleware }).then(({ x, y }) => {
      Object.assign(box.style, { left: `${x}px`, top: `${y}px` });
    });
  };
  const box = (
    <div ref={place} role="tooltip" className="floating tooltip">
      {text}
    </div>
  );
  return (
    <div
      className={className}
      onPointerEnter={({ currentTarget }) => setAnchor(currentTarget)}
      onPointerLeave={() => setAnchor(undefined)}
    >
      {children}
      {anchor && text && createPortal(box, document.body)}
    </div>
  );
}
