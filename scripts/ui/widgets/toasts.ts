type ToastKind = 'info' | 'warning' | 'error' | 'success';

interface Toast {
  kind: ToastKind;
  title: string;
  /** Shown as text, never as markup. */
  message: string;
  /** Milliseconds until it fades out; the pointer on it holds it. */
  timeout: number;
  /** A button beside the text; such a toast is not sent away by a click. */
  help?: { label: string; open(): void };
}

const FADE = 300;

function getContainer(): HTMLElement {
  const existing = document.getElementById('toast-container');
  if (existing) return existing;
  const container = document.createElement('div');
  container.id = 'toast-container';
  container.className = 'toast-top-center';
  container.setAttribute('aria-live', 'polite');
  (document.getElementById('app-ui-root') ?? document.body).append(container);
  return container;
}

function buildHelpButton({ label, open }: NonNullable<Toast['help']>): HTMLElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'icon-button toast-help';
  button.title = label;
  button.ariaLabel = label;
  button.append(Object.assign(document.createElement('i'), { className: 'crv-icon-help' }));
  button.addEventListener('click', open);
  return button;
}

function build({ kind, title, message, help }: Toast): HTMLElement {
  const element = document.createElement('div');
  element.className = `toast toast-${kind}`;
  element.setAttribute('role', kind === 'error' ? 'alert' : 'status');
  const icon = document.createElement('i');
  icon.className = `crv-icon-${kind}`;
  const text = document.createElement('div');
  text.className = 'toast-text';
  for (const [name, content] of Object.entries({ 'toast-title': title, 'toast-message': message })) {
    if (!content) continue;
    const line = document.createElement('div');
    line.className = name;
    line.textContent = content;
    text.append(line);
  }
  element.append(icon, text);
  if (help) element.append(buildHelpButton(help));
  return element;
}

/** A press in the view, or a drag into it, moves what it leaves behind out of the way, but toasts keep running their time. */
export function hideToasts(): void {
  for (const toast of document.querySelector('#toast-container')?.children ?? []) {
    // Not to hold its place: one that waits to be seen would push down all later ones.
    if (toast instanceof HTMLElement) Object.assign(toast.style, { visibility: 'hidden', position: 'absolute' });
  }
}

export const isOnToast = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('#toast-container') !== null;

/** Shows a short message over the editor; a click sends it away. */
export function showToast(toast: Toast): void {
  const element = build(toast);
  let timer: ReturnType<typeof setTimeout>;
  const close = () => {
    clearTimeout(timer);
    element.classList.add('toast-leaving');
    timer = setTimeout(() => element.remove(), FADE);
  };
  const hold = () => {
    clearTimeout(timer);
    element.classList.remove('toast-leaving');
  };
  const wait = () => {
    timer = setTimeout(close, toast.timeout);
  };
  if (!toast.help) element.addEventListener('click', close);
  element.addEventListener('pointerenter', hold);
  element.addEventListener('pointerleave', wait);
  const container = getContainer();
  // Said again, a message starts its time anew: a slider that is dragged would pile them up.
  [...container.children].find((shown) => shown.isEqualNode(element))?.remove();
  container.append(element);
  wait();
}
