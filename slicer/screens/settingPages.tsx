import { type ReactNode, useState } from 'react';
import { sendToWebAnalytics } from '../../shared/webAnalytics';
import type { ProfileInstance } from '../profiles/profileInstance';
import { adhesionLists, type PageLists, QUALITY_PAGES } from '../settings/settingLists';
import { Caret, classes, Icon, LinkButton } from './controls/basics';
import { useObserved } from './hooks';
import { SettingsPanel } from './rows/setting';

interface PageProps {
  dataSource: ProfileInstance;
}

function Collapsible({ header, children }: { header: ReactNode; children: ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <section className="collapsible">
      <button
        type="button"
        className={classes('collapsible-header', isOpen && 'selected')}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {header}
        <Caret isOpen={isOpen} />
      </button>
      {isOpen && children}
    </section>
  );
}

function CollapsableSettingsPanel({ children }: { children: ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  const toggle = () => {
    if (!isOpen) {
      sendToWebAnalytics('opening_advanced_settings_slicer', { event_category: 'Advanced Settings Slicer' });
    }
    setOpen(!isOpen);
  };
  return (
    <>
      <LinkButton className={classes('advanced', isOpen && 'active')} aria-expanded={isOpen} onClick={toggle}>
        Advanced settings &nbsp;
        <Caret isOpen={isOpen} />
      </LinkButton>
      {isOpen && children}
    </>
  );
}

export function SettingPage({ lists, dataSource }: PageProps & { lists: PageLists }) {
  return (
    <div className="setting-page">
      <SettingsPanel ids={lists.basic} dataSource={dataSource} />
      {lists.advanced.length > 0 && (
        <CollapsableSettingsPanel>
          <SettingsPanel ids={lists.advanced} dataSource={dataSource} />
        </CollapsableSettingsPanel>
      )}
    </div>
  );
}

export function Quality({ dataSource }: PageProps) {
  return QUALITY_PAGES.map(({ title, lists }) => {
    const header = (
      <>
        <Icon name={title.toLowerCase().replace(' ', '_')} />
        <span>{title}</span>
      </>
    );
    return (
      <Collapsible key={title} header={header}>
        <SettingPage lists={lists} dataSource={dataSource} />
      </Collapsible>
    );
  });
}

export function Adhesion({ dataSource }: PageProps) {
  useObserved(dataSource.onChange.of('adhesion_type'));
  return <SettingPage lists={adhesionLists(String(dataSource.values['adhesion_type']))} dataSource={dataSource} />;
}
