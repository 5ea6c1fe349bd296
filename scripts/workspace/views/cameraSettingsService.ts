import { unitOf } from '../../../kernel/base/units';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import type { ProjectionMode } from '../../scene/camera/cameraService';
import { SettingsPanel } from '../settingsPanel';

/** The panel in which the active view's camera is typed. */
interface CameraSettingsService {
  openCameraSettingsDialog(): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    cameraSettingsService: CameraSettingsService;
  }
}

const SUBSCRIBER = 'services/cameraSettingsService';

const isZUp = () => Services.mainService.getOrientation() === 'XYZ';

/** With Z up the panel's y and z are the scene's z and y, and the other way round. */
function convert({ x, y, z }: PlainPoint, convertLength: (length: number) => number): PlainPoint {
  const [second, third] = isZUp() ? [z, y] : [y, z];
  return { x: convertLength(x), y: convertLength(second), z: convertLength(third) };
}

const currentUnit = () => unitOf(Services.mainService.getUnits());
const toPanel = (point: PlainPoint) =>
  convert(point, (length) => Math.round(currentUnit().toShown(length) * 100) / 100 + 0);
const toScene = (point: PlainPoint) => convert(point, (length) => currentUnit().toMillimetres(Number(length) || 0));

/** Fields that still show what the camera has keep the digits that they don't show. */
function readFields(typed: PlainPoint, before: PlainPoint): PlainPoint {
  const [wanted, shown] = [toScene(typed), toScene(toPanel(before))];
  const read = (axis: 'x' | 'y' | 'z') => (wanted[axis] === shown[axis] ? before[axis] : wanted[axis]);
  return { x: read('x'), y: read('y'), z: read('z') };
}

function readCamera() {
  const { cameraService } = Services;
  const { position, _lookAt } = cameraService.getCamera();
  return { position: toPanel(position), lookAt: toPanel(_lookAt), zoomToMouse: cameraService.getZoomToMouse() };
}

function createModel() {
  const { cameraService, mainService } = Services;
  const speed = { value: cameraService.getCameraTransformationSpeed() || 1, min: 0.1, max: 5 };
  const model = {
    cameraSettings: Object.assign(readCamera(), { speed }),
    mode: cameraService.getCameraMode(),
    units: mainService.getUnits(),
    isZUp: isZUp(),
    submitForm(event: Event): void {
      event.preventDefault();
      event.stopPropagation();
    },
    update({ target }: Event): false | undefined {
      if (target instanceof Element && target.closest('form')?.querySelector('input:invalid')) return false;
      // Every setter refreshes the model, so all is read first.
      const { position, lookAt, zoomToMouse } = model.cameraSettings;
      const camera = cameraService.getCamera();
      const [from, to] = [readFields(position, camera.position), readFields(lookAt, camera._lookAt)];
      cameraService.setPosition(from);
      cameraService.setLookAt(to);
      cameraService.setZoomToMouse(zoomToMouse);
      cameraService.setCameraTransformationSpeed(speed.value);
      model.cameraSettings.zoomToMouse = zoomToMouse;
      return undefined;
    },
    changeCameraMode({ target }: Event): void {
      if (target instanceof HTMLSelectElement && target.value)
        cameraService.setCameraMode(target.value as ProjectionMode);
    },
  };
  return model;
}

Services.addFactory('cameraSettingsService', [
  'eventManagerService',
  (events) => {
    const model = createModel();
    const panel = new SettingsPanel<typeof model, object>(
      'cameraSettings',
      'camera/panel/title',
      'cameraSettings.html',
    );
    const refresh = () => {
      Object.assign(model.cameraSettings, readCamera());
      const { cameraService, mainService } = Services;
      Object.assign(model, { mode: cameraService.getCameraMode(), units: mainService.getUnits(), isZUp: isZUp() });
    };
    events.Transformation.CameraTransformed.subscribe(SUBSCRIBER, refresh);
    events.Central.OrientationChanged.subscribe(SUBSCRIBER, refresh);
    events.Preferences.UnitsChanged.subscribe(SUBSCRIBER, () => panel.hide());
    return {
      openCameraSettingsDialog() {
        refresh();
        return panel.open({}, () => model);
      },
    };
  },
]);
