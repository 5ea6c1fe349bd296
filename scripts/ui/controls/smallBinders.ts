import { Services } from '../../core/services';
import { type Binding, registerBinder } from '../binding/registry';
import type { BoundView } from '../templatesManager';
import { createScrollArea, type ScrollArea } from '../widgets/scrollArea';
import { dropState, findState, keepState } from './controlTemplate';

/** Adds the value as a class and takes the one before away. */
function registerClassBinder(name: string): void {
  const state = `${name}Names`;
  registerBinder<unknown>(name, (element, value) => {
    const names = String(value ?? '')
      .split(/\s+/)
      .filter(Boolean);
    element.classList.remove(...(findState<string[]>(element, state) ?? []));
    element.classList.add(...names);
    keepState(element, state, names);
  });
}

registerClassBinder('cls');

/** The icon of a tool, in the colours of its state. */
registerBinder<unknown>('multi-colored-icon', (element, value) => {
  const name = String(value ?? element.dataset['iconClass'] ?? '');
  const before = findState<string>(element, 'icon');
  if (before) element.classList.remove(...before.split(' '));
  const names = name.split(/\s+/).filter((one) => one && one !== 'icon');
  element.classList.add('multi-colored-icon', ...names);
  keepState(element, 'icon', names.join(' '));
});

/** Moves the focus to the element when the value becomes true. */
registerBinder<unknown>('focus-me', (element, value) => {
  // The element enters the page at the end of this turn.
  if (value) queueMicrotask(() => element.focus());
});

const MOUSE_DOWN = 'mouseDownClass';

/** The element carries the class while a button is held on it. */
registerBinder<string>('mouse-down-class', {
  bind(element: HTMLElement, binding: Binding<string>) {
    const listeners = keepState(element, MOUSE_DOWN, new AbortController());
    const { signal } = listeners;
    const name = () => binding.read() || element.getAttribute('rv-mouse-down-class') || 'pressed';
    element.addEventListener('pointerdown', () => element.classList.add(name()), { signal });
    for (const end of ['pointerup', 'pointerleave', 'pointercancel'] as const) {
      element.addEventListener(end, () => element.classList.remove(name()), { signal });
    }
  },
  unbind(element) {
    findState<AbortController>(element, MOUSE_DOWN)?.abort();
    dropState(element, MOUSE_DOWN);
  },
});

const stop = (event: Event) => event.stopPropagation();

/** Clicks on the element, or all presses, stay with it. */
registerBinder<unknown>('block-click', {
  bind: (element: HTMLElement) => element.addEventListener('click', stop),
  unbind: (element) => element.removeEventListener('click', stop),
});
registerBinder<unknown>('block-clicks', {
  bind(element: HTMLElement) {
    for (const name of ['click', 'dblclick', 'mousedown', 'mouseup']) element.addEventListener(name, stop);
  },
  unbind(element) {
    for (const name of ['click', 'dblclick', 'mousedown', 'mouseup']) element.removeEventListener(name, stop);
  },
});

const SCROLL_AREA = 'scrollArea';

registerBinder<unknown>('scrollable-area', {
  bind(element: HTMLElement) {
    keepState(element, SCROLL_AREA, createScrollArea(element));
  },
  unbind(element) {
    findState<ScrollArea>(element, SCROLL_AREA)?.destroy();
    dropState(element, SCROLL_AREA);
  },
  routine: (element) => findState<ScrollArea>(element, SCROLL_AREA)?.update(),
});

type ElementHolder = HTMLElement | { set_element(element: HTMLElement): void } | undefined;

const HAND_OVER = 'handOver';

/** Hands the element to the model. One that asks for it by `set_element` gets it once its panel is shown. */
registerBinder<ElementHolder>('ref', {
  bind(element: HTMLElement, binding: Binding<ElementHolder>) {
    const holder = binding.read();
    if (!holder || !('set_element' in holder)) binding.publish(binding.model, binding.keypath, element);
    else
      keepState(
        element,
        HAND_OVER,
        window.setTimeout(() => holder.set_element(element)),
      );
  },
  unbind(element) {
    clearTimeout(findState<number>(element, HAND_OVER));
    dropState(element, HAND_OVER);
  },
});

registerBinder<{ containerWidth: number; pageWidth: number } | undefined>('set-width', (element, widths) => {
  if (!widths) return;
  element.style.width = `${widths.containerWidth}px`;
  for (const page of element.querySelectorAll<HTMLElement>('.grid-page')) page.style.width = `${widths.pageWidth}px`;
});

/** The view cube and its reset button stand on one side of the view. */
registerBinder<unknown>('cube-position-changed', (_, side) => {
  const isRight = side === 'right';
  for (const [id, name] of [
    ['cameraCubeArticle', 'cube'],
    ['camera-reset-modern-ui', 'camera-reset'],
  ] as const) {
    const element = document.getElementById(id);
    element?.classList.toggle(`right-${name}`, isRight);
    element?.classList.toggle(`left-${name}`, !isRight);
  }
});

const CONTENT = 'customContent';

/** Markup of its own inside a toolbar: a template with the model that the item makes. */
registerBinder<{ templateId: string; modelFactory(): unknown } | undefined>('custom-content', {
  block: true,
  unbind(element) {
    findState<BoundView>(element, CONTENT)?.unbind();
    dropState(element, CONTENT);
  },
  async routine(element, content) {
    if (!content) return;
    findState<BoundView>(element, CONTENT)?.unbind();
    const view = await Services.templatesManager.render(element, content.templateId, Object(content.modelFactory()));
    keepState(element, CONTENT, view);
  },
});

/** A plain input beside a slider: a typed number counts when the input is left. */
registerBinder<number>('slider-inputbox', {
  bind(input: HTMLInputElement, binding: Binding<number>) {
    input.onchange = () => {
      if (input.checkValidity()) binding.publish(binding.model, binding.keypath, Number(input.value));
    };
  },
  routine(input, value) {
    if (input instanceof HTMLInputElement && input !== document.activeElement) input.value = String(value ?? '');
  },
});

for (const kind of ['system', 'common']) {
  const binder = kind === 'system' ? 'set-system-notification-class' : 'common-notification-class';
  registerBinder<unknown>(binder, (element, on) => void element.classList.toggle(`${kind}-notification`, Boolean(on)));
}
