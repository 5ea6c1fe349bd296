/*
 * Decides from the address, and then from what was stored earlier, which screen to open, and
 * rewrites the address to match. Without a printer it leaves for the printer list.
 */
import { sendToWebAnalytics } from '../../shared/webAnalytics';
import { OBJECTS_ID_KEY, PRINTER_KEY } from './page';
import { store, takeStored } from './stored';

export type Route =
  | { screen: 'profileEditor' }
  | { screen: 'slicer'; printer_id: string; objects_id: string | null }
  | { screen: 'none' };

/** Runs once for each address: it takes the hand-off out of the address, so that a reload does not wait for it again. */
export function followAddress(): Route {
  const segments = location.hash.replace(/^#\//, '').split('/');
  // For "#/printers/ab/object/7", after('printers') is "ab"; a name in last place gives undefined,
  // and the stored value is used.
  const after = (name: string) => (segments.includes(name) ? segments[segments.indexOf(name) + 1] : undefined);
  if (segments.includes('profile-editor')) {
    history.replaceState(null, '', '#/profile-editor');
    return { screen: 'profileEditor' };
  }
  const printer_id = after('printers') || takeStored(PRINTER_KEY);
  const objects_id = after('object') || takeStored(OBJECTS_ID_KEY);
  if (printer_id) {
    history.replaceState(null, '', `#/printers/${printer_id}`);
    if (objects_id) sendToWebAnalytics('opening_slicer', { event_category: 'Open Slicer' });
    return { screen: 'slicer', printer_id, objects_id };
  }
  // takeStored may just have removed this id, so it is put back for the visit that follows the
  // choice of a printer.
  if (objects_id) store(OBJECTS_ID_KEY, objects_id);
  location.replace(ALL_PRINTERS);
  return { screen: 'none' };
}
