import { useState } from 'react';
import type { SettingsContainerEditor } from '../profiles/settingsContainerEditor';
import { Tabs } from '../screens/controls/basics';
import { SettingsPanel } from '../screens/rows/setting';
import { dag } from '../settings/settingDefinitions';
import {
  ADHESION_IDS,
  allOf,
  Material,
  MESH_FIXES,
  PRINTER_IDS,
  QUALITY_PAGES,
  Support,
} from '../settings/settingLists';
import { Page, QualityPage } from '../state/states';
import { CopySettings } from './copySettings';

const PAGES = [
  [Page.Printer, 'Printer Settings'],
  [Page.Quality, 'Quality'],
  [Page.Material, 'Material'],
  [Page.Support, 'Support'],
  [Page.Adhesion, 'Adhesion'],
  [Page.MeshFixes, 'Mesh Fixes'],
] as const;
const QUALITY_TABS = QUALITY_PAGES.map(({ title }, page: QualityPage) => [page, title] as const);

/** Edits the printer's own layer. */
export function DefaultValues({ dataSourceEditor }: { dataSourceEditor: SettingsContainerEditor }) {
  const [page, setPage] = useState(Page.Printer);
  const [qualityPage, setQualityPage] = useState(QualityPage.LayerHeight);
  const ids = {
    [Page.Printer]: PRINTER_IDS,
    [Page.Quality]: allOf(QUALITY_PAGES[qualityPage].lists),
    [Page.Material]: allOf(Material),
    [Page.Support]: allOf(Support),
    [Page.Adhesion]: ADHESION_IDS,
    [Page.MeshFixes]: MESH_FIXES,
  }[page];
  return (
    <div className="default-values">
      <CopySettings ids={dag} editor={dataSourceEditor} />
      <Tabs tabs={PAGES} current={page} onChoose={setPage} />
      {page === Page.Quality && <Tabs tabs={QUALITY_TABS} current={qualityPage} onChoose={setQualityPage} />}
      <SettingsPanel ids={ids} dataSource={dataSourceEditor} showMinMaxLock={page !== Page.Printer} ignoreApplicable />
    </div>
  );
}
