/** What the operator of the web site may install in a page. */
type Tracker = (command: 'event', name: string, properties?: unknown) => void;

export function sendToWebAnalytics(name: string, properties?: unknown): void {
  const tracker = Reflect.get(globalThis, 'gtag') as Tracker | undefined;
  tracker?.('event', name, properties);
}
