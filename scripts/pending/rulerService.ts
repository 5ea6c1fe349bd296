/*
 * Registers a ruler whose mouse move filter does nothing and returns undefined, giving the
 * interaction code a callable handler for that event.
 */
import { Services } from '../core/services';
import type { LayerFilter } from '../scene/interactionService';
import { standIn } from './standIn';

/** Measures what the pointer is on. */
interface PendingRuler {
  rulerMouseMove: LayerFilter<'mousemove'>;
}

declare module '../core/services' {
  interface ServiceMap {
    rulerService: PendingRuler;
  }
}

Services.addFactory('rulerService', () => standIn<PendingRuler>('rulerService', { rulerMouseMove: () => {} }));
