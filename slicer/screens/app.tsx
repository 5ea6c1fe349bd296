import { useLayoutEffect } from 'react';
import { ProfileEditor } from '../profileEditor/profileEditor';
import { PRINTER_KEY } from '../state/page';
import type { Route } from '../state/router';
import { store } from '../state/stored';
import { MessageBoxes } from './controls/dialogs';
import { DeadEnd } from './deadEnd';
import { CATALOGUE_FAILURE, useProfileLoader } from './hooks';
import { SlicerInstance } from './slicerInstance';

function PrinterView({ printer_id, objects_id }: { printer_id: string; objects_id: string | null }) {
  const profileData = useProfileLoader(printer_id);
  useLayoutEffect(() => {
    if (profileData) store(PRINTER_KEY, printer_id);
  }, [profileData, printer_id]);
  if (profileData === 'failed') return <DeadEnd text={CATALOGUE_FAILURE} />;
  if (profileData === null) return <DeadEnd text={`Profile ID ${printer_id} does not exist`} />;
  return profileData && <SlicerInstance profileData={profileData} objects_id={objects_id} />;
}

export function App({ route }: { route: Route }) {
  return (
    <>
      {route.screen === 'profileEditor' && <ProfileEditor />}
      {route.screen === 'slicer' && (
        <PrinterView key={route.printer_id} printer_id={route.printer_id} objects_id={route.objects_id} />
      )}
      <MessageBoxes />
    </>
  );
}
