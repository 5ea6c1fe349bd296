/*
 * Turns logged events into the compact message the usage service receives: one object describing
 * session and browser, with the events as rows. The ids come from the session, while browser,
 * screen and window are those of the page that sends, even when the session is an old one.
 */
import type { SiteLoader } from '../loading/siteLoader';
import type { EventRecord, LocalUsageSession } from './localEventsLog';

/** Values that are no record travel inside one. */
function wrapValues(values: unknown): object {
  // Has to come before the switch, since typeof null is 'object'.
  if (values === null) return { isNull: true };
  switch (typeof values) {
    case 'string':
      return { text: values };
    case 'number':
      return { number: values };
    case 'boolean':
      return { boolFlag: values };
    case 'undefined':
      return { isUndefined: true };
    case 'symbol':
      return { isSymbol: true };
    case 'bigint':
      return { bigInteger: String(values) };
    case 'function':
      return { isFunction: true, name: values.name };
  }
  // Arrays and dates are objects too, so they are marked here before the last line passes other
  // objects on unchanged.
  if (Array.isArray(values)) return { isArray: true, values };
  if (values instanceof Date) return { isDate: true, timestamp: values.getTime(), dateTime: values.toISOString() };
  return values;
}

/**
 * A row has 16 places and no names, so the position alone tells what a value means. Absent fields
 * get a filler to keep later ones in place; an event without a time, for instance, has 0 second.
 */
const makeRow = (event: EventRecord): unknown[] => [
  event.sequentialId || '',
  event.time || 0,
  event.seq || 0,
  event.usageMinute || 0,
  event.rep || 0,
  event.projectId || null,
  event.projectName || null,
  event.category || '',
  event.type || '',
  event.parameterType || 'N',
  event.parameter || null,
  event.message || '',
  event.approach || null,
  event.target || null,
  event.results || null,
  wrapValues(event.values),
];

/** A bundle of events as the usage service reads it. */
export function makeEventsPackage(
  session: LocalUsageSession,
  events: readonly EventRecord[],
  siteLoader: Pick<SiteLoader, 'getBrowserVersion' | 'getOSVersion'>,
): object {
  const { engine, version } = siteLoader.getBrowserVersion();
  const { productId, productVersion } = siteLoader.getOSVersion();
  const { width, height, colorDepth } = globalThis.screen;
  return {
    bundleFormat: 1,
    userId: session.tryGetUserId(),
    deviceId: session.tryGetDeviceId(),
    usageId: session.getUUID(),
    localUsageId: session.getId(),
    ua: navigator.userAgent,
    browser: { name: engine, version },
    os: { name: productId, version: productVersion },
    screen: { width, height, color: `${colorDepth}-bit` },
    window: { width: innerWidth, height: innerHeight },
    events: events.map(makeRow),
  };
}
