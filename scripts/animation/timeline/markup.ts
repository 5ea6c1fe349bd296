import { TimelineEasingTable } from './easings';

/** What the widget says; all of it is shown as text. */
export interface TimelineTexts {
  close: string;
  edit: string;
  easing: string;
  finalize: string;
  minimize: string;
  options: string;
  pause: string;
  play: string;
  preview: string;
  redo: string;
  remove: string;
  restore: string;
  save: string;
  speed: string;
  stop: string;
  time: string;
  totalTime: string;
  undo: string;
  zoom: string;
}

const button = (name: string, icon: string) =>
  `<button type="button" class="icon-button" name="${name}"><i class="crv-icon-${icon}"></i></button>`;
const field = (name: string, unit: string) =>
  `<span class="value-box"><input type="text" inputmode="decimal" class="crv-form-control block-hotkeys" name="${name}"><span class="value-unit">${unit}</span></span>`;
/** The slider itself is put in its place. */
const slider = (name: string) => `<span class="animation-slider block-hotkeys" name="${name}"><span></span></span>`;

const FRAME = `
<header class="timeline-title">
  <label><span data-text="speed"></span>${field('speedFactor', '×')}</label>
  <span class="timeline-zoom"><i class="crv-icon-scale-small"></i>${slider('zoom')}<i class="crv-icon-scale-big"></i></span>
  <span class="timeline-window">${button('minimize', 'minimize-animation')}${button('restore', 'maximize-animation')}${button('finalize', 'finalize')}${button('close', 'close-animation')}</span>
</header>
<div class="timeline-body">
  <div class="timeline-left">
    <div class="timeline-controls">
      <section><h5 data-text="time"></h5><div>${field('currentTime', 's')}<span>/</span>${field('totalTime', 's')}</div></section>
      <section><h5 data-text="preview"></h5><div>${button('play', 'play-animation')}${button('stop', 'stop-animation')}${slider('preview')}</div></section>
      <section><h5 data-text="options"></h5><div>${button('undo', 'quick-undo')}${button('redo', 'quick-redo')}${button('save', 'save-animation')}</div></section>
    </div>
    <div class="timeline-rows"></div>
  </div>
  <canvas class="timeline-canvas"></canvas>
</div>`;

export function createFrame(texts: TimelineTexts): HTMLElement {
  const frame = document.createElement('div');
  frame.id = 'animationTimeline';
  frame.className = 'animation-timeline';
  frame.innerHTML = FRAME;
  const read = (name: string) => (Object.hasOwn(texts, name) ? Reflect.get(texts, name) : '');
  for (const element of frame.querySelectorAll<HTMLElement>('[data-text]'))
    element.textContent = read(element.dataset['text'] ?? '');
  for (const control of frame.querySelectorAll<HTMLElement>('[name]')) {
    const name = control.getAttribute('name') ?? '';
    const tip = { currentTime: texts.time, speedFactor: texts.speed }[name] ?? read(name);
    control.title = tip;
    control.setAttribute('aria-label', tip);
  }
  return frame;
}

export function createRow(texts: TimelineTexts): HTMLElement {
  const row = document.createElement('div');
  row.className = 'timeline-row';
  row.innerHTML = `<span></span><select class="crv-form-control allow-hotkeys" name="easing"></select>${button('remove', 'quick-delete')}${button('edit', 'edit')}`;
  const select = row.querySelector('select');
  for (const name of Object.keys(TimelineEasingTable)) select?.append(new Option(name, name));
  for (const name of ['easing', 'remove', 'edit'] as const) {
    const control = row.querySelector<HTMLElement>(`[name="${name}"]`);
    control?.setAttribute('title', texts[name]);
    control?.setAttribute('aria-label', texts[name]);
  }
  return row;
}
