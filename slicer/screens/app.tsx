import { Component, type ReactNode, useLayoutEffect } from 'react';
import { ProfileEditor } from '../profileEditor/profileEditor';
import { reasonOf } from '../state/messages';
import { PRINTER_KEY } from '../state/page';
import type { Route } from '../state/router';
import { store } from '../state/stored';
import { MessageBoxes } from './controls/dialogs';
import { CATALOGUE_FAILURE, useProfileLoader } from './hooks';
import { SlicerInstance } from './slicerInstance';

function DeadEnd({ text }: { text: string }) {
  return (
    <main className="dead-end">
      <p>{text}</p>
      <a href={ALL_PRINTERS}>All printers</a>
    </main>
  );
}

/** Without WebGL, above all, the screen cannot be made; the page would stay empty. */
class Guarded extends Component<{ children: ReactNode }, { reason?: string }> {
  override state: { reason?: string } = {};

  static getDerivedStateFromError = (failure: unknown) => ({ reason: reasonOf(failure) });

  override render() {
    const { reason } = this.state;
    return reason === undefined ? this.props.children : <DeadEnd text={`The slicer cannot be shown: ${reason}`} />;
  }
}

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
        <Guarded key={route.printer_id}>
          <PrinterView printer_id={route.printer_id} objects_id={route.objects_id} />
        </Guarded>
      )}
      <MessageBoxes />
    </>
  );
}
