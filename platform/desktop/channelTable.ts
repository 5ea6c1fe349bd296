import type { ChannelHandler, Channels, DesktopWindow } from './contracts';

interface ChannelTable extends Channels {
  call(window: DesktopWindow, channel: string, values: unknown[]): Promise<unknown>;
}

export function createChannels(): ChannelTable {
  const handlers = new Map<string, ChannelHandler>();
  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`"${channel}" already has a handler.`);
      handlers.set(channel, handler);
      return () => {
        if (handlers.get(channel) === handler) handlers.delete(channel);
      };
    },
    async call(window, channel, values) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`Nobody handles "${channel}" now.`);
      return handler(window, ...values);
    },
  };
}
