import { plateOf } from '../objects/arrangement';
import { ObjectsManager } from '../objects/objectsManager';
import type { PrinterProfileData } from '../profiles/profileData';
import { ProfileInstance } from '../profiles/profileInstance';
import { userProfiles } from '../profiles/userProfiles';
import { Slicer } from '../run/slicer';
import { SlicerEngine } from '../run/slicerEngine';
import { Guarded } from './deadEnd';
import { useModel } from './hooks';
import { PreviewSlicer } from './previewSlicer';

export interface InstanceProps {
  profileData: PrinterProfileData;
  /** A hand-off to wait for. */
  objects_id: string | null;
}

function createParts({ profileData, objects_id }: InstanceProps) {
  const slicer = new Slicer();
  const profile = new ProfileInstance(profileData, userProfiles);
  const objectsManager = new ObjectsManager(objects_id, () => plateOf(profile.values));
  const run = new SlicerEngine(slicer, objectsManager, profile);
  const destructor = () => {
    for (const part of [objectsManager, run, slicer]) part.destructor();
  };
  return { run, destructor };
}

function Instance(props: InstanceProps) {
  const parts = useModel(() => createParts(props));
  return parts && <PreviewSlicer slicerMain={parts.run} />;
}

/** The slicer for one printer; another printer needs another key. */
export const SlicerInstance = (props: InstanceProps) => (
  <Guarded>
    <Instance {...props} />
  </Guarded>
);
