type Handler = (data: unknown) => void;

interface FrameEvents {
  /** Answers how to take the handler back, from every event it was given to. */
  on(event: string, handler: Handler): () => void;
  trigger(event: string, data?: unknown): void;
}

export interface IframeBridge extends FrameEvents {
  storage: FrameEvents & { setItem(key: string, value: unknown): void; removeItem(key: string): void };
}

declare global {
  var corvaneIframe: (origin: string) => IframeBridge;
}

function createEvents(): FrameEvents {
  const entries: ({ event: string; handler: Handler } | undefined)[] = [];
  return {
    on(event, handler) {
      entries.push({ event, handler });
      return () => {
        for (const [index, entry] of entries.entries()) if (entry?.handler === handler) entries[index] = undefined;
      };
    },
    trigger(event, data) {
      for (let index = entries.length - 1; index >= 0; index--) {
        const entry = entries[index];
        if (!entry) entries.splice(index, 1);
        else if (entry.event === event) entry.handler(data);
      }
    },
  };
}

async function loadFrame(origin: string): Promise<Window> {
  if (document.readyState === 'loading') {
    await new Promise((resolve) => document.addEventListener('DOMContentLoaded', resolve, { once: true }));
  }
  const frame = document.createElement('iframe');
  frame.hidden = true;
  frame.src = `${origin}/iframe`;
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
  document.body.append(frame);
  await loaded;
  if (!frame.contentWindow) throw new Error(`The shared storage of ${origin} could not be opened.`);
  return frame.contentWindow;
}

/** Values shared with the website's pages, through a hidden frame of theirs. */
function openBridge(origin: string): IframeBridge {
  const bridge = createEvents();
  const storage = createEvents();
  const frame = loadFrame(origin);
  frame
    .then((target) => {
      addEventListener('message', ({ source, data }) => {
        if (source !== target || !data?.storage) return;
        storage.trigger(String(data.storage.key), data.storage.value);
      });
      target.postMessage({}, origin);
      bridge.trigger('ready');
    })
    .catch((error: unknown) => globalThis.reportAppError(error));
  const post = (key: string, value: unknown) =>
    void frame.then((target) => target.postMessage({ storage: { key, value } }, origin)).catch(() => {});
  return {
    ...bridge,
    storage: { ...storage, setItem: post, removeItem: (key) => post(key, null) },
  };
}

globalThis.corvaneIframe ??= openBridge;
