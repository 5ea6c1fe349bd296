import type { ReactNode } from 'react';
import { dismissMessage, messages } from '../../state/messages';
import { useObserved } from '../hooks';
import { Button } from './basics';

function openModal(dialog: HTMLDialogElement | null): void {
  dialog?.showModal();
  // A long text scrolls, and has taken the focus.
  dialog?.querySelector('button')?.focus();
}

interface DialogProps {
  kind: 'dialog' | 'alertdialog';
  label: string;
  /** Without it, only an answer closes the dialog. */
  onEscape?(): void;
  children: ReactNode;
}

/** Blocks the page behind it. */
export function Dialog({ kind, label, onEscape, children }: DialogProps) {
  return (
    <dialog
      ref={openModal}
      className="modal-content slicer-dialog"
      role={kind}
      aria-label={label}
      closedby={onEscape ? 'closerequest' : 'none'}
      onClose={onEscape}
    >
      {children}
    </dialog>
  );
}

export function MessageBoxes() {
  useObserved(messages);
  const text = messages.get().at(0);
  if (text === undefined) return null;
  return (
    <Dialog key={text} kind="alertdialog" label={text} onEscape={dismissMessage}>
      <p className="modal-body dialog-message">{text}</p>
      <div className="modal-footer">
        <Button className="btn-main" onClick={dismissMessage}>
          OK
        </Button>
      </div>
    </Dialog>
  );
}
