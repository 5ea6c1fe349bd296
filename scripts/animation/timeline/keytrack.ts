import { Slider } from '../../ui/widgets/slider';
import {
  createLayer,
  createView,
  findTotalTime,
  type KeytrackUndoData,
  readUndoData,
  type TimelineDocument,
  type TimelineLayer,
  type TimelineView,
  timeAtLayer,
} from './document';
import { KeyframeCanvas } from './keyframeCanvas';
import { createFrame, createRow, type TimelineTexts } from './markup';
import { TimelineNumberField } from './numberField';
import { PlayClock } from './playClock';

interface KeytrackHost {
  onClose(): void;
  onFinalize(): void;
  /** Without it there is no button to save the film with. */
  onSave?(): void;
  onUndo(): void;
  onRedo(): void;
  /** A keyframe, an easing or a layer was changed; never the time or the view. */
  onTimelineChanged(): void;
  onTotalTimeTyped(time: number): void;
  onEditLayer(name: string): void;
}

const LEAST_HEIGHT = 80;
const ROOM_ABOVE = 100;
const MINIMIZED_HEIGHT = 30;
const GRIP = 10;

/** The timeline at the foot of the window. Into `targetValues` it writes how far each layer has come. */
export class Keytrack {
  readonly #frame: HTMLElement;
  readonly #rows: HTMLElement;
  readonly #canvas: KeyframeCanvas;
  readonly #clock = new PlayClock();
  readonly #listeners = new AbortController();
  readonly #fields: Record<'currentTime' | 'totalTime' | 'speedFactor', TimelineNumberField>;
  readonly #preview: Slider;
  readonly #resized: ResizeObserver;
  readonly #recolored = new MutationObserver(() => this.#canvas.repaint());
  #document: TimelineDocument & { ui: TimelineView } = {
    version: '1.5.0',
    modified: new Date().toString(),
    title: 'Untitled',
    layers: [],
    ui: createView(),
  };
  #place = { x: 0, y: 0, width: 600, height: 200 };
  #isMinimized = false;
  #frameRequest = 0;

  constructor(
    private readonly targetValues: Record<string, number>,
    private readonly host: KeytrackHost,
    private readonly texts: TimelineTexts,
  ) {
    const { signal } = this.#listeners;
    this.#frame = createFrame(texts);
    this.#rows = this.#find('.timeline-rows');
    this.#canvas = new KeyframeCanvas(
      this.#find<HTMLCanvasElement>('canvas'),
      {
        layers: () => this.#document.layers,
        view: () => this.#document.ui,
        setTime: (time) => this.setCurrentTime(time),
        setScrollTime: (time) => {
          this.#document.ui.scrollTime = Math.max(0, time);
          this.#refresh();
        },
        keyframesMoved: () => this.#edited(true),
        rowHovered: (layer) => {
          for (const [at, row] of Array.from(this.#rows.children).entries())
            row.classList.toggle('hovered', at === layer);
        },
      },
      signal,
    );
    const pause = () => this.#pause();
    const time = { min: 0, step: 0.125, decimals: 3, focused: pause };
    const makeField = (name: string, options: ConstructorParameters<typeof TimelineNumberField>[1]) =>
      new TimelineNumberField(this.#find<HTMLInputElement>(`[name="${name}"]`), options, signal);
    this.#fields = {
      currentTime: makeField('currentTime', { ...time, changed: (value) => this.setCurrentTime(value) }),
      totalTime: makeField('totalTime', {
        ...time,
        changed: (value) => {
          this.#document.ui.totalTime = value;
          this.host.onTotalTimeTyped(value);
          this.#refresh();
        },
      }),
      speedFactor: makeField('speedFactor', {
        min: 0.05,
        max: 10,
        step: 0.05,
        decimals: 2,
        changed: (value) => {
          this.#clock.speed = value;
          this.#clock.follow(this.#document.ui.currentTime);
        },
      }),
    };
    this.#fields.speedFactor.show(1);
    this.#listenToButtons();
    this.#preview = this.#makeSlider('preview', 0, 100, 0, (share) =>
      this.setCurrentTime((this.getTotalTime() * share) / 100),
    );
    this.#makeSlider('zoom', 0.01, 100, this.#document.ui.timeScale, (scale) => {
      this.#document.ui.timeScale = scale;
      this.#canvas.repaint();
    });
    this.#listenToEdge();
    this.#rows.addEventListener('scroll', () => this.#canvas.scrollTo(this.#rows.scrollTop), { signal });
    this.#find('canvas').addEventListener('wheel', ({ deltaY }) => this.#rows.scrollBy(0, deltaY), {
      signal,
      passive: true,
    });
    this.#resized = new ResizeObserver(() => this.#layOut());
    this.#resized.observe(this.#frame);
    this.#recolored.observe(document.body, { attributeFilter: ['class'] });
    document.body.append(this.#frame);
    this.#placeFrame();
    this.#rebind();
    this.#run();
  }

  /** Keeps this very document and edits it in place. */
  load(document: TimelineDocument): void {
    document.ui ??= createView();
    this.#document = document as TimelineDocument & { ui: TimelineView };
    this.#rebind();
  }

  setPositionAndSize(x: number, y: number, width: number, height: number): void {
    this.#place = { x, y, width, height };
    this.#placeFrame();
  }

  getUndoRedoData = (): KeytrackUndoData => readUndoData(this.#document.layers, this.#document.ui);

  applyUndoRedoData({ layersData, scrollTime, totalTime }: KeytrackUndoData): void {
    const layers = layersData.map(({ name, label, startTime, endTime, tween }) =>
      createLayer(name, label, startTime, endTime, tween),
    );
    // A layer that goes takes its change along.
    for (const { name } of this.#document.layers) this.targetValues[name] = 0;
    this.#document.layers.splice(0, this.#document.layers.length, ...layers);
    Object.assign(this.#document.ui, { scrollTime, totalTime, currentTime: 0 });
    this.#clock.follow(0);
    this.#rebind();
  }

  togglePlay(): void {
    if (this.#clock.isPlaying) this.#pause();
    else this.#clock.play(this.#document.ui.currentTime);
    this.#showPlaying();
  }

  /** The values of all layers are there on return. */
  setCurrentTime(time: number): void {
    this.#document.ui.currentTime = Math.max(0, Number.isFinite(time) ? time : 0);
    this.#clock.follow(this.#document.ui.currentTime);
    this.#refresh();
  }

  getTotalTime = (): number => this.#document.ui.totalTime;
  getSpeedFactor = (): number => this.#clock.speed;

  remove(): void {
    cancelAnimationFrame(this.#frameRequest);
    this.#clock.pause();
    this.#resized.disconnect();
    this.#recolored.disconnect();
    this.#listeners.abort();
    this.#frame.remove();
  }

  #find<Kind extends HTMLElement>(selector: string): Kind {
    const element = this.#frame.querySelector<Kind>(selector);
    if (!element) throw new Error(`The timeline has no ${selector}.`);
    return element;
  }

  readonly #run = (): void => {
    this.#frameRequest = requestAnimationFrame(this.#run);
    if (this.#clock.isPlaying) {
      const time = this.#clock.read();
      this.setCurrentTime(time);
      if (time > this.#document.ui.totalTime) this.#clock.play(0);
    }
    this.#canvas.paint();
  };

  #pause(): void {
    this.#clock.pause();
    this.#showPlaying();
  }

  #stop(): void {
    this.#pause();
    this.setCurrentTime(0);
  }

  #showPlaying(): void {
    const { isPlaying } = this.#clock;
    const button = this.#find('[name="play"]');
    button.title = isPlaying ? this.texts.pause : this.texts.play;
    button.querySelector('i')?.setAttribute('class', `crv-icon-${isPlaying ? 'pause' : 'play'}-animation`);
  }

  #listenToButtons(): void {
    const { host } = this;
    const actions: Record<string, () => void> = {
      play: () => this.togglePlay(),
      stop: () => this.#stop(),
      undo: () => host.onUndo(),
      redo: () => host.onRedo(),
      save: () => {
        this.#stop();
        host.onSave?.();
      },
      minimize: () => this.#minimize(true),
      restore: () => this.#minimize(false),
      finalize: () => host.onFinalize(),
      close: () => host.onClose(),
    };
    this.#find('[name="save"]').hidden = !host.onSave;
    for (const [name, act] of Object.entries(actions))
      this.#find(`[name="${name}"]`).addEventListener('click', act, { signal: this.#listeners.signal });
  }

  #makeSlider(
    name: 'preview' | 'zoom',
    min: number,
    max: number,
    value: number,
    slid: (value: number) => void,
  ): Slider {
    const report = ([value]: readonly number[]) => slid(value);
    return new Slider(this.#find(`[name="${name}"] > span`), {
      name: this.texts[name],
      min,
      max,
      step: 0.01,
      values: [value],
      slid: report,
      changed: report,
    });
  }

  /** The top edge makes the panel higher. */
  #listenToEdge(): void {
    const { signal } = this.#listeners;
    const frame = this.#frame;
    let isResizing = false;
    const isOnEdge = ({ clientY }: PointerEvent) => clientY - frame.getBoundingClientRect().top < GRIP;
    frame.addEventListener(
      'pointerdown',
      (event) => {
        const isControl = event.target instanceof Element && event.target.closest('button, input, select, .slider');
        if (isControl || this.#isMinimized || !isOnEdge(event)) return;
        isResizing = true;
        frame.setPointerCapture(event.pointerId);
        event.preventDefault();
        event.stopPropagation();
      },
      { signal, capture: true },
    );
    frame.addEventListener(
      'pointermove',
      (event) => {
        frame.style.cursor = isResizing || isOnEdge(event) ? 'ns-resize' : '';
        if (!isResizing) return;
        const height = Math.min(innerHeight - ROOM_ABOVE, Math.max(LEAST_HEIGHT, innerHeight - event.clientY));
        Object.assign(frame.style, { top: `${innerHeight - height}px`, height: `${height}px` });
      },
      { signal },
    );
    for (const name of ['pointerup', 'pointercancel'] as const)
      frame.addEventListener(
        name,
        () => {
          isResizing = false;
        },
        { signal },
      );
  }

  #minimize(isMinimized: boolean): void {
    this.#isMinimized = isMinimized;
    this.#placeFrame();
  }

  #placeFrame(): void {
    const { x, y, width, height } = this.#place;
    const shown = this.#isMinimized ? MINIMIZED_HEIGHT : height;
    this.#frame.classList.toggle('minimized', this.#isMinimized);
    Object.assign(this.#frame.style, {
      left: `${x}px`,
      top: `${y + height - shown}px`,
      width: `${width}px`,
      height: `${shown}px`,
    });
    this.#layOut();
  }

  #layOut(): void {
    const { width, height } = this.#find('.timeline-body').getBoundingClientRect();
    this.#canvas.resize(width - this.#find('.timeline-left').offsetWidth, height);
  }

  /** Fresh rows for the layers as they are now. */
  #rebind(): void {
    this.#rows.replaceChildren(...this.#document.layers.map((layer) => this.#makeRow(layer)));
    this.#refresh();
  }

  #makeRow(layer: TimelineLayer): HTMLElement {
    const row = createRow(this.texts);
    const { signal } = this.#listeners;
    const [label, select] = [row.querySelector('span'), row.querySelector('select')];
    if (label) label.textContent = label.title = layer.label;
    if (select) {
      const { tween } = layer.values[0];
      if (![...select.options].some(({ value }) => value === tween)) select.append(new Option(tween, tween));
      select.value = tween || 'none';
      select.addEventListener(
        'change',
        () => {
          if (layer.values[0].tween) layer.values[0].tween = select.value;
          this.#edited(false);
        },
        { signal },
      );
    }
    row.querySelector('[name="edit"]')?.addEventListener('click', () => this.host.onEditLayer(layer.name), { signal });
    row.querySelector('[name="remove"]')?.addEventListener('click', () => this.#removeLayer(layer), { signal });
    return row;
  }

  #removeLayer(layer: TimelineLayer): void {
    this.targetValues[layer.name] = 0;
    const { layers } = this.#document;
    layers.splice(layers.indexOf(layer), 1);
    this.host.onTimelineChanged();
    this.#rebind();
  }

  #edited(isMoved: boolean): void {
    if (isMoved) this.#document.ui.totalTime = findTotalTime(this.#document.layers);
    this.host.onTimelineChanged();
    this.#refresh();
  }

  #refresh(): void {
    const { layers, ui } = this.#document;
    this.#fields.currentTime.show(ui.currentTime);
    this.#fields.totalTime.show(ui.totalTime);
    if (!this.#preview.element.matches(':active'))
      this.#preview.setValues([ui.totalTime > 0 ? (ui.currentTime / ui.totalTime) * 100 : 0]);
    for (const layer of layers) {
      const value = timeAtLayer(layer, ui.currentTime);
      if (value !== undefined) this.targetValues[layer.name] = value;
    }
    this.#canvas.repaint();
  }
}
