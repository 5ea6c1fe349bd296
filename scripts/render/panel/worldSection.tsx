/*
 * Shows the world lighting of a render as a switch between sun, hdri and none, with the rows of
 * the chosen kind below it and the saved profiles above. No component here keeps values of its
 * own: they come in as props, and an edit goes out through onChange as an object holding just the
 * changed keys. A loaded profile takes a longer way, through worldLightingLoader and the HDRI
 * catalogue, which is why the profiles also see to it that the catalogue gets loaded.
 */
import { useEffect } from 'react';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { RenderPanelProps, WorldLighting } from '../contracts';
import { DAYLIGHT_KEYS, HDRI_KEYS, pick, WORLD_KEYS } from '../renderSettings';
import { worldLightingLoader } from '../worldLightingLoader';
import { ProfilesSection } from './profilesSection';
import { bindRows, listChoices, RestoreDefaultsButton } from './rows';
import { SwitchField } from './widgets';

/** The gains go by the eighth power: this is some 25 times the usual light. */
const HIGHEST_GAIN = 1.5;

/**
 * Switching the ground off merely hides its colour row; the colour itself stays in the settings
 * and is there again when the ground is switched on.
 */
function DaylightRows(props: RenderPanelProps) {
  const rows = bindRows<WorldLighting>(props, props.onChange);
  return (
    <>
      {rows.slider('sun_altitude', text('render/world/altitude'), 0, 90, 1, '°')}
      {rows.slider('sun_azimuth', text('render/world/azimuth'), 0, 360, 1, '°')}
      {rows.slider('sun_gain', text('render/intensity'), 0, HIGHEST_GAIN, 0.01)}
      {rows.slider('sun_turbidity', text('render/world/sunHaze'), 1, 10, 0.1)}
      {rows.slider('sky_turbidity', text('render/world/skyHaze'), 1.8, 10, 0.1)}
      {rows.checkbox('sun_ground_enable', text('render/world/ground'))}
      {props.sun_ground_enable && rows.color('sun_ground_color', text('render/world/groundColor'))}
      <RestoreDefaultsButton onClick={() => props.onChange(pick(props.defaults, DAYLIGHT_KEYS))} />
    </>
  );
}

/**
 * The picker may answer null or undefined for no choice, which is stored as an empty string so
 * that hdri_id stays a string.
 */
function HdriRows(props: RenderPanelProps) {
  const { HDRI } = Services.backendRenderer_UI2;
  const rows = bindRows<WorldLighting>(props, props.onChange);
  return (
    <>
      <HDRI
        value={props.hdri_id}
        dataSource={props.hdriDataSource}
        onChange={(name) => props.onChange({ hdri_id: name ?? '' })}
      />
      {rows.slider('hdri_rotation', text('render/world/rotation'), 0, 360, 1, '°')}
      {rows.slider('hdri_gain', text('render/intensity'), 0, HIGHEST_GAIN, 0.01)}
      {rows.slider('hdri_gamma_correction', text('render/picture/gamma'), 0.2, 3, 0.05)}
      {rows.checkbox('hdri_upper_hemisphere_only', text('render/world/upperHalf'))}
      <RestoreDefaultsButton onClick={() => props.onChange(pick(props.defaults, HDRI_KEYS))} />
    </>
  );
}

function WorldProfiles(props: RenderPanelProps) {
  const { hdriDataSource: catalogue, state } = props;
  // A profile may name an environment map, which only the catalogue can find.
  useEffect(() => {
    // The state is among the dependencies, so the effect runs again once the session turns 'ok'. A
    // catalogue that already has entries is not fetched a second time.
    if (state !== 'ok' || catalogue.data.length > 0) return;
    // A failure changes neither dependency, so it is logged without setting off a loop of retries.
    catalogue.init().catch((error) => console.warn('The HDRI catalogue could not be loaded.', error));
  }, [catalogue, state]);
  return (
    <ProfilesSection<WorldLighting>
      name={text('render/world/profiles')}
      id="world"
      keys={WORLD_KEYS}
      values={props}
      setter={props.onChange}
      storage={props.profilesStorage}
      async={(content) => worldLightingLoader(catalogue, content)}
    />
  );
}

/**
 * Changing the kind sends world_lighting alone, so the sun's settings survive a look at the
 * environment maps and the other way round.
 */
export function WorldSection(props: RenderPanelProps) {
  const { world_lighting, onChange } = props;
  return (
    <div className="panel-section">
      {props.initialized && <WorldProfiles {...props} />}
      <SwitchField
        name={text('render/world/title')}
        value={world_lighting}
        options={listChoices('render/world/kinds', ['sun', 'hdri', 'none'])}
        onChange={(kind) => onChange({ world_lighting: kind })}
      />
      {world_lighting === 'sun' && <DaylightRows {...props} />}
      {world_lighting === 'hdri' && <HdriRows {...props} />}
    </div>
  );
}
