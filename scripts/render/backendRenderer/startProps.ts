/*
 * Builds the complete property object with which the render panel opens. The camera and the grid
 * size come from the scene services first, because the camera's defaults and the plate have to
 * exist before the stored settings can be read. Settings, final size and commands are then merged
 * with fixed starting values for state, layout and errors, and the scene's meshes and selection
 * are added.
 */
import { Services } from '../../core/services';
import type { RenderCommands, RenderMode, RenderPanelProps } from '../contracts';
import { Emitter } from '../emitter';
import type { RenderSession } from '../renderSession';
import { chooseFinalSize, makeDefaults, readSettings } from '../renderSettings';
import { collectObjects, makePlate } from '../sceneCollection';
import type { Storage } from '../settingsStorage';

/** The panel's properties as the tool opens: the stored settings, and the scene as it stands. */
export function makeStartProps(
  mode: RenderMode,
  session: RenderSession,
  storage: Storage,
  commands: RenderCommands,
): RenderPanelProps {
  const { cameraService, mainService, rendererService, threejsService, backendRenderer_helpers } = Services;
  const camera = cameraService.getCamera().cameraP;
  const defaults = makeDefaults(camera);
  // This one plate goes into `readSettings` and is also returned as `plate`, so both work with the
  // same object.
  const plate = makePlate(mainService.getGridSize());
  // Where names coincide the later entry wins, so the plain entries below the spreads cannot be
  // replaced by a stored setting.
  return {
    ...readSettings(storage, defaults, plate),
    ...chooseFinalSize(rendererService.canvas.clientHeight * devicePixelRatio),
    ...commands,
    defaults,
    profilesStorage: new backendRenderer_helpers.ProfilesStorage(),
    hdriDataSource: new Services.backendRenderer_hdriDataSource(session),
    state: 'waiting',
    state2: 'idle',
    state3: 'preview',
    state4: mode,
    initialized: false,
    startupProgress: 0,
    startupFailed: false,
    exceededAtlasWidth: null,
    ui_state: 'rendering',
    ui_state2: 'materials',
    renderer_error: null,
    renderer_exception: null,
    camera,
    preview_placeholder: { current: null },
    preview_canvas_container: { current: null },
    finalRenderCanvasContainer: { current: null },
    finalRenderContainer: document.createElement('div'),
    progress: new Emitter(),
    crop: { unit: 'px', x: 0, y: 0, width: 0, height: 0 },
    crop_aspect: 1,
    preview_width: 0,
    preview_height: 0,
    preview_css_width: 0,
    preview_css_height: 0,
    objects: collectObjects(storage.get('materials', {}), mode),
    plate,
    selected_objects: threejsService.getSelectedObjectUUIDs(),
  };
}
