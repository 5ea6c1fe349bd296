/*
 * Shows the camera's render settings and hands each edit to onChange as a partial change. The
 * component keeps no state: values come in through the props, and a profile or the defaults go
 * back the same way as a single slider. Lens radius and focal distance appear only while the blur
 * is on.
 */
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { CameraSettings, RenderPanelProps } from '../contracts';
import { CAMERA_KEYS, pick } from '../renderSettings';
import { ProfilesSection } from './profilesSection';
import { bindRows, MagnetButton, RestoreDefaultsButton, SliderRow } from './rows';

/** About a hundredth of the range, as a power of ten. */
const findStep = (max: number) => 10 ** (Math.round(Math.log10(max)) - 2);

export function CameraSection(props: RenderPanelProps) {
  const { onChange, camera } = props;
  const rows = bindRows<CameraSettings>(props, onChange);
  // Length ranges grow with the grid. For a grid of 1000 the lens radius ends at 50 with a step of
  // 1, and the focal distance ends at 5000 with a step of 100. The size must be above zero, or
  // findStep yields 0.
  const grid = Services.mainService.getGridSize();
  return (
    <div className="panel-section">
      <ProfilesSection<CameraSettings>
        name={text('render/camera/profiles')}
        id="camera"
        keys={CAMERA_KEYS}
        values={props}
        setter={onChange}
        storage={props.profilesStorage}
      />
      {rows.slider('camera_fov', text('render/camera/fov'), 10, 120, 1, '°')}
      {rows.checkbox('camera_optic_blur', text('render/camera/blur'))}
      {props.camera_optic_blur && (
        <>
          {rows.length('camera_lensradius', text('render/camera/lensRadius'), 0, grid / 20, findStep(grid / 20))}
          <SliderRow
            {...rows.field<number>('camera_focaldistance', text('render/camera/focalDistance'))}
            isLength
            min={0}
            max={5 * grid}
            step={findStep(5 * grid)}
          >
            <MagnetButton
              onPick={(point) => onChange({ camera_focaldistance: Math.round(camera.position.distanceTo(point)) })}
            />
          </SliderRow>
        </>
      )}
      <RestoreDefaultsButton onClick={() => onChange(pick(props.defaults, CAMERA_KEYS))} />
    </div>
  );
}
