/*
 * Offers the choice of an environment map: a button with the present picture opens a dialog with a
 * search field, filter groups and cards. The search narrows the catalogue into a list held as
 * state, and the filters are applied to that list on each render, so both conditions hold
 * together. A card reports the selection through onChange and then closes the dialog with the
 * onClose it gets among the spread props. The component is reached through Services, under the key
 * registered when the module loads.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { createPortal } from 'react-dom';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { takeKeyboard } from '../../ui/dialogs/keyboardHolders';
import { findPictureUrl, type HdriCatalogue, type HdriCatalogueEntry, splitInstalledName } from '../hdriCatalogue';
import { HdriCard, type HdriChoice } from './hdriCard';
import { filterEntries, formatSlug, type HdriFilters } from './hdriFilters';
import { IconButton } from './widgets';

/**
 * Adds the key to the type of the service map, so it must match the name given to addFactory
 * below.
 */
declare module '../../core/services' {
  interface ServiceMap {
    backendRenderer_UI2: { HDRI: typeof HDRI };
  }
}

interface FilterGroupProps {
  group: keyof HdriFilters;
  items: readonly string[];
  format(item: string): string;
  entries: readonly HdriCatalogueEntry[];
  filters: HdriFilters;
  onChange(filters: HdriFilters): void;
}

function HdriFilterGroup({ group, items, format, entries, filters, onChange }: FilterGroupProps) {
  const [isExpanded, setExpanded] = useState(true);
  const chosen = filters[group];
  const rows = items.map((item) => {
    // The filters are never changed in place; each box prepares both possible results and passes
    // one on. For an item that is already chosen this list holds it twice, which does not alter
    // the count, since the same test just passes again.
    const withItem = { ...filters, [group]: [...chosen, item] };
    const withoutItem = { ...filters, [group]: chosen.filter((other) => other !== item) };
    // The number beside an item tells how many entries would remain if it were chosen on top of
    // the present filters. It counts within the entries the search has left.
    return (
      <label key={item} className="corvane-checkbox">
        <input
          type="checkbox"
          checked={chosen.includes(item)}
          onChange={({ target }) => onChange(target.checked ? withItem : withoutItem)}
        />
        <span className="checkbox-control" />
        {`${format(item)} (${filterEntries(entries, withItem).length})`}
      </label>
    );
  });
  return (
    <section className="hdri-filter-group">
      <button type="button" aria-expanded={isExpanded} onClick={() => setExpanded(!isExpanded)}>
        {text(`render/hdri/${group}`)}
        <i className={isExpanded ? 'crv-icon-chevron-up' : 'crv-icon-chevron-down'} />
      </button>
      {isExpanded && rows}
    </section>
  );
}

/** All entries at first, and again after every change of the catalogue. */
function useShownEntries(dataSource: HdriCatalogue) {
  // The copy gives React a new array each time, so a change made inside the catalogue's own array
  // still leads to a new render, in which the cards read the installed names afresh.
  const [entries, setEntries] = useState([...dataSource.data]);
  useEffect(() => {
    const showAll = () => setEntries([...dataSource.data]);
    // The catalogue has a single onchange slot, so this hook takes it over while mounted and
    // empties it on leaving.
    dataSource.onchange = showAll;
    // A catalogue that already has entries is not loaded again when the dialog reopens.
    if (dataSource.data.length === 0) {
      dataSource.init().then(showAll, (error) => console.warn('The HDRI catalogue could not be loaded.', error));
    }
    return () => {
      dataSource.onchange = undefined;
    };
  }, [dataSource]);
  return [entries, setEntries] as const;
}

function HdriBrowserDialog(props: HdriChoice & { onClose(): void }) {
  const { dataSource, onClose } = props;
  const [entries, setEntries] = useShownEntries(dataSource);
  const [filters, setFilters] = useState<HdriFilters>({ categories: [], resolutions: [], tags: [] });
  const [isSearching, setSearching] = useState(false);
  // Lets the effect below run once and still call the newest onClose, which is a new function on
  // every render of the parent.
  const close = useEffectEvent(onClose);
  // What takeKeyboard returns becomes the effect's cleanup, so it runs when the dialog goes away.
  useEffect(() => takeKeyboard({ esc: () => close() }), []);
  const search = (words: string) => {
    // Starts from the whole catalogue and not from the entries shown, so deleting letters brings
    // entries back. Case is ignored, and an empty search matches everything.
    setEntries(dataSource.data.filter(({ name }) => name.toLowerCase().includes(words.toLowerCase())));
    // Tells a search without hits from a catalogue that is still empty. Without it the loading
    // text would replace the search field as soon as nothing matched.
    setSearching(words !== '');
  };
  const common = { entries, filters, onChange: setFilters };
  // Rendering into the body takes the dialog out of the panel's own layout and clipping.
  return createPortal(
    <div className="hdri-backdrop">
      <div className="hdri-dialog" role="dialog" aria-label={text('render/hdri/title')}>
        <header>
          {text('render/hdri/title')}
          <IconButton icon="crv-icon-close-animation" name={text('buttons/close')} onClick={onClose} />
        </header>
        {entries.length === 0 && !isSearching ? (
          <p className="hdri-loading">{text('render/loading')}</p>
        ) : (
          <>
            <div className="hdri-filters">
              <input
                className="crv-form-control"
                placeholder={text('render/hdri/search')}
                onChange={({ target }) => search(target.value)}
              />
              <HdriFilterGroup {...common} group="categories" items={dataSource.categories} format={formatSlug} />
              <HdriFilterGroup
                {...common}
                group="resolutions"
                items={dataSource.resolutions}
                format={(key) => key.toUpperCase()}
              />
              <HdriFilterGroup {...common} group="tags" items={dataSource.tags} format={formatSlug} />
            </div>
            <div className="hdri-cards">
              {filterEntries(entries, filters).map((entry) => (
                <HdriCard key={entry.id} {...props} entry={entry} />
              ))}
            </div>
          </>
        )}
      </div>
    </div>,
    document.body,
  );
}

/** The chosen environment map, and the way to another. */
function HDRI(props: HdriChoice) {
  const [isOpen, setOpen] = useState(false);
  // The id is needed only for the picture, which is left out while no map is chosen.
  const { id } = splitInstalledName(props.value);
  return (
    <>
      <button type="button" className="hdri-choice" onClick={() => setOpen(true)}>
        {props.value && <span className="hdri-picture" style={{ backgroundImage: `url("${findPictureUrl(id)}")` }} />}
        {props.value ? text('render/hdri/change') : text('render/hdri/choose')}
      </button>
      {isOpen && <HdriBrowserDialog {...props} onClose={() => setOpen(false)} />}
    </>
  );
}

Services.addFactory('backendRenderer_UI2', () => ({ HDRI }));
