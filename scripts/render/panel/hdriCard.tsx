/*
 * Shows one catalogue entry with its picture, a menu of resolutions and one main action. The
 * chosen resolution and the entry's id form the installed name, and whether the catalogue lists
 * that name decides between selecting and downloading. While a download runs, the Download
 * component replaces the actions, and its lifetime is the download's: mounting starts it and
 * unmounting aborts it. Both its end and the cancel button merely switch the card back.
 */
import { useEffect, useRef, useState } from 'react';
import { text } from '../../core/texts';
import { closeWhenLeft } from '../../ui/widgets/floating';
import {
  byResolution,
  findPictureUrl,
  type HdriCatalogue,
  type HdriCatalogueEntry,
  splitInstalledName,
} from '../hdriCatalogue';
import { formatHdriFileSize } from './hdriFilters';
import { IconButton } from './widgets';

export interface HdriChoice {
  /** An installed name; empty when none is chosen. */
  value: string;
  dataSource: HdriCatalogue;
  onChange(name: string | null): void;
}

/**
 * The parts of the card take these props whole, so the menu can also clear the chosen map through
 * onChange.
 */
type HdriCardProps = HdriChoice & { entry: HdriCatalogueEntry; onClose(): void };

const USUAL_RESOLUTION = '4k';

const listResolutions = ({ files }: HdriCatalogueEntry) => Object.keys(files).sort(byResolution);

/**
 * The chosen map comes first in the search, then the installed ones. If 2k is chosen and 4k is
 * installed as well, the card opens with 2k.
 */
function findFirstResolution({ entry, value, dataSource }: HdriCardProps): string {
  const own = [value, ...dataSource.installed].map(splitInstalledName).find(({ id }) => id === entry.id);
  if (own) return own.resolution;
  // Without an own copy the usual resolution is taken if the entry offers it, else the last one in
  // sorted order. An entry with no files still gets a name, but has no file to download.
  return USUAL_RESOLUTION in entry.files ? USUAL_RESOLUTION : (listResolutions(entry).at(-1) ?? USUAL_RESOLUTION);
}

interface DownloadProps {
  dataSource: HdriCatalogue;
  name: string;
  file: { url: string; size: number };
  /**
   * Accepting only false lets the card pass its state setter directly.
   */
  onEnd(isDownloading: false): void;
}

/** Downloads for as long as it shows. */
function Download({ dataSource, name, file: { url, size }, onEnd }: DownloadProps) {
  // The size from the catalogue serves as the total until the download announces its own.
  const [{ received, total }, setProgress] = useState({ received: 0, total: size });
  useEffect(() => {
    const download = dataSource.load(name, url);
    download.onprogress = (bytes, announced) => setProgress({ received: bytes, total: announced });
    // Success and failure end alike; the card then looks at the installed names to see which
    // button fits.
    const end = () => onEnd(false);
    download.when().then(end, end);
    // Any change of these dependencies aborts the download and starts another. onEnd must
    // therefore keep its identity between renders, as a state setter does; an inline function
    // would restart the download with every progress report.
    return () => download.abort();
  }, [dataSource, name, url, onEnd]);
  // Trailing zeros are kept for the received part, so it reads 1.0 MB and not 1 MB between 0.9 and
  // 1.1, and the text does not jump. Before the first bytes it is a plain 0 without a unit.
  const sizes = { received: received ? formatHdriFileSize(received, 1, true) : 0, total: formatHdriFileSize(total, 1) };
  return (
    <div className="hdri-card-actions">
      <span className="hdri-progress">{text('render/hdri/progress', sizes)}</span>
      <button type="button" className="btn" onClick={() => onEnd(false)}>
        {text('buttons/cancel')}
      </button>
    </div>
  );
}

type MenuProps = HdriCardProps & { resolution: string; onChoose(resolution: string): void };

function ResolutionMenu({ entry, value, dataSource, onChange, resolution, onChoose }: MenuProps) {
  const [isOpen, setOpen] = useState(false);
  const root = useRef<HTMLDivElement>(null);
  // Watches only while the list is open; the returned function becomes the cleanup that stops it.
  useEffect(() => (isOpen && root.current ? closeWhenLeft([root.current], () => setOpen(false)) : undefined), [isOpen]);
  const choose = (key: string) => {
    onChoose(key);
    setOpen(false);
  };
  // The menu closes only if the resolution shown on the card was removed; otherwise it stays open
  // for further removals. If the removed file was the chosen map, the choice is cleared too, so
  // that value does not name a deleted file.
  const remove = (key: string) => {
    dataSource.remove(`${entry.id}_${key}`);
    if (key === resolution) setOpen(false);
    if (value === `${entry.id}_${key}`) onChange(null);
  };
  const rows = listResolutions(entry).map((key) => (
    <li key={key}>
      <button type="button" aria-pressed={key === resolution} onClick={() => choose(key)}>
        <i className="crv-icon-finalize" />
        {`${key.toUpperCase()} (${formatHdriFileSize(entry.files[key].size, 0)})`}
      </button>
      {dataSource.installed.includes(`${entry.id}_${key}`) && (
        <IconButton icon="crv-icon-menu-delete" name={text('render/hdri/remove')} onClick={() => remove(key)} />
      )}
    </li>
  ));
  return (
    <div ref={root} className="hdri-resolutions">
      <IconButton icon="crv-icon-render-more" name={text('render/hdri/resolutions')} onClick={() => setOpen(!isOpen)} />
      {isOpen && <ul>{rows}</ul>}
    </div>
  );
}

export function HdriCard(props: HdriCardProps) {
  const { entry, dataSource } = props;
  // The initial choice is worked out once, when the card mounts. Later installs or removals do not
  // move it.
  const [resolution, setResolution] = useState(() => findFirstResolution(props));
  const [isDownloading, setDownloading] = useState(false);
  const name = `${entry.id}_${resolution}`;
  // Undefined when the entry lacks this resolution, which disables the download button and shows a
  // size of 0.
  const file = entry.files[resolution];
  const select = () => {
    props.onChange(name);
    props.onClose();
  };
  return (
    <article className="hdri-card" aria-label={entry.name}>
      <div className="hdri-picture" style={{ backgroundImage: `url("${findPictureUrl(entry.id)}")` }}>
        <span>{entry.name}</span>
      </div>
      {isDownloading ? (
        <Download dataSource={dataSource} name={name} file={file} onEnd={setDownloading} />
      ) : (
        <div className="hdri-card-actions">
          {dataSource.installed.includes(name) ? (
            <button type="button" className="btn btn-main" onClick={select}>
              {text('render/hdri/select')}
            </button>
          ) : (
            <button type="button" className="btn" disabled={!file} onClick={() => setDownloading(true)}>
              <i className="crv-icon-download" />
              {text('render/hdri/download', { size: formatHdriFileSize(file?.size ?? 0, 0) })}
            </button>
          )}
          <ResolutionMenu {...props} resolution={resolution} onChoose={setResolution} />
        </div>
      )}
    </article>
  );
}
