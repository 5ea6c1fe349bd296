import Sortable from 'sortablejs';
import { registerBinder } from '../binding/registry';
import { fireControlEvent } from '../widgets/controlEvent';
import { dropState, findState, keepState } from './controlTemplate';

const STATE = 'sortableList';
const VALUES = '.loftDragable';

const readValues = (list: HTMLElement): string[] =>
  Array.from(list.querySelectorAll<HTMLInputElement>(VALUES), ({ value }) => value);

/**
 * Rows that the user puts into another order by their handles. A drop fires "sortupdate" with the rows' values as
 * `order`; the rows themselves wait for the model, which may refuse.
 */
registerBinder<unknown>('sortable-list', {
  bind(list: HTMLElement) {
    let next: ChildNode | null = null;
    const sortable = Sortable.create(list, {
      handle: '.crv-icon-move-points',
      ghostClass: 'ui-sortable-placeholder',
      direction: 'vertical',
      forceFallback: true,
      fallbackTolerance: 3,
      onStart: ({ item }) => {
        next = item.nextSibling;
      },
      onEnd: ({ item }) => {
        const order = readValues(list);
        list.insertBefore(item, next);
        if (order.join() !== readValues(list).join()) fireControlEvent(list, 'sortupdate', { order });
      },
    });
    keepState(list, STATE, sortable);
  },
  unbind(list) {
    findState<Sortable>(list, STATE)?.destroy();
    dropState(list, STATE);
  },
});
