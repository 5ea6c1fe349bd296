/*
 * Edits the list of lights: one is selected, and its fields and a gizmo in the scene change the
 * same entry. Edits from rows, magnet button and gizmo all become a partial change, which
 * LightsSection merges into the selected light before it hands on a whole new list. The new light
 * object then returns through the props and moves the gizmo, so the list held by the parent is the
 * only source of the values. Only the selection and the aiming mode are kept here.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { v4 as makeUuid } from 'uuid';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { Point, RenderLightEntry } from '../contracts';
import { LightGizmo, type LightPose, roundPoint } from '../lightGizmo';
import type { ProfilesStorage } from '../profilesStorage';
import { ProfilesSection } from './profilesSection';
import { bindRows, listChoices, MagnetButton, Notice, RestoreDefaultsButton, SettingRow } from './rows';
import { IconButton, SelectBox, VectorInput } from './widgets';

interface LightsSectionProps {
  lights: RenderLightEntry[];
  /**
   * Takes the complete list, not a change to it.
   */
  onChange(lights: RenderLightEntry[]): void;
  profilesStorage: ProfilesStorage;
  /** The world's light may outshine them. */
  warning: boolean;
}

interface LightEditorProps {
  light: RenderLightEntry;
  onChange(change: Partial<RenderLightEntry>): void;
}

function makeLight(): RenderLightEntry {
  // For a grid of 1000 the radius starts at 10, which is also the step of its row.
  const sphere_radius = Services.mainService.getGridSize() / 100;
  const defaults = { color: { r: 1, g: 1, b: 1 }, gain: 1, sphere_radius, spot_coneangle: 40, spot_conedeltaangle: 5 };
  // The defaults are cloned into the light, so its color and the one kept for restoring are
  // separate objects. The target starts one unit from the position, which gives a spot a direction
  // from the beginning. Name, type, position and target are not among the defaults, so restoring
  // leaves them alone.
  return {
    uuid: makeUuid(),
    name: text('render/lights/newName'),
    type: 'point',
    position: { x: 0, y: 0, z: 0 },
    spot_target: { x: 1, y: 0, z: 0 },
    ...structuredClone(defaults),
    defaults,
  };
}

function useLightGizmo({ light, onChange }: LightEditorProps, isAiming: boolean): void {
  const gizmo = useRef<LightGizmo>(null);
  // Always calls the newest onChange, so one gizmo can serve all renders without being built
  // again.
  const report = useEffectEvent(({ position, target }: LightPose) => onChange({ position, spot_target: target }));
  // This effect has to stay above the next one. Effects run in order, and on mounting the next one
  // needs the gizmo that is stored here.
  useEffect(() => {
    const made = new LightGizmo(report);
    gizmo.current = made;
    return () => made.dispose();
  }, []);
  // Runs for every new light object, thus after each edit and when another light is selected. The
  // editor has no key, so the same gizmo is kept and given the new pose.
  useEffect(() => {
    // Aiming counts only for a spot. The flag can stay set when the type changes, and the gizmo
    // then still moves the light instead of turning it.
    const isSpot = light.type === 'spot';
    gizmo.current?.show(
      { position: light.position, target: light.spot_target },
      isSpot && isAiming ? 'rotate' : 'translate',
      isSpot,
    );
  }, [light, isAiming]);
  // Brings the light in line with the pose the gizmo actually holds, but reports only a real
  // difference, so an unchanged light causes no edit. The comparison is by JSON text, which makes
  // the key order matter: position before target, and the same order within the points.
  const reportRounding = useEffectEvent(() => {
    const pose = gizmo.current?.readPose();
    if (pose && JSON.stringify(pose) !== JSON.stringify({ position: light.position, target: light.spot_target }))
      report(pose);
  });
  // Asked once after mounting, when the effect above has already shown the light.
  useEffect(() => queueMicrotask(() => reportRounding()), []);
}

function LightEditor({ light, onChange }: LightEditorProps) {
  // Focus decides what the gizmo does: the position fields switch to moving, the target fields to
  // aiming.
  const [isAiming, setAiming] = useState(false);
  useLightGizmo({ light, onChange }, isAiming);
  const rows = bindRows(light, onChange);
  const grid = Services.mainService.getGridSize();
  const name = text('render/lights/name');
  return (
    <>
      <SettingRow name={name}>
        <input
          className="crv-form-control"
          aria-label={name}
          value={light.name}
          onChange={({ target }) => onChange({ name: target.value })}
        />
      </SettingRow>
      {rows.select('type', text('render/lights/type'), listChoices('render/lights/types', ['point', 'sphere', 'spot']))}
      <SettingRow name={text('render/lights/position')} />
      <VectorInput
        {...rows.field<Point>('position', text('render/lights/position'))}
        onFocus={() => setAiming(false)}
      />
      {light.type === 'sphere' &&
        rows.length('sphere_radius', text('render/lights/radius'), grid / 1000, grid, grid / 100)}
      {light.type === 'spot' && (
        <>
          <SettingRow name={text('render/lights/target')}>
            <MagnetButton onPick={(point) => onChange({ spot_target: roundPoint(point) })} />
          </SettingRow>
          <VectorInput
            {...rows.field<Point>('spot_target', text('render/lights/target'))}
            onFocus={() => setAiming(true)}
          />
          {rows.slider('spot_coneangle', text('render/lights/angle'), 1, 120, 1, '°')}
          {rows.slider('spot_conedeltaangle', text('render/lights/deltaAngle'), 1, 20, 0.1, '°')}
        </>
      )}
      {rows.color('color', text('render/color'))}
      {rows.slider('gain', text('render/intensity'), 0, 1, 0.01)}
      <RestoreDefaultsButton onClick={() => onChange(structuredClone(light.defaults))} />
    </>
  );
}

export function LightsSection({ lights, onChange, profilesStorage, warning }: LightsSectionProps) {
  const [chosen, setChosen] = useState('');
  // Falls back to the first light when nothing is chosen yet or the chosen one was removed. It is
  // undefined only for an empty list, and then the editor is hidden and the remove button
  // disabled.
  const selected = lights.find(({ uuid }) => uuid === chosen) ?? lights.at(0);
  // The new uuid is chosen at once, though the light arrives only with the parent's next list;
  // until then the fallback above applies.
  const add = () => {
    const light = makeLight();
    setChosen(light.uuid);
    onChange([...lights, light]);
  };
  // Spreading false adds nothing, so the other lights are copied unchanged and only the selected
  // one takes the change.
  const edit = (change: Partial<RenderLightEntry>) =>
    onChange(lights.map((light) => ({ ...light, ...(light === selected && change) })));
  return (
    <div className="panel-section">
      <ProfilesSection
        name={text('render/lights/profiles')}
        id="lights"
        keys={['lights']}
        values={{ lights }}
        setter={(content) => onChange(content.lights ?? [])}
        storage={profilesStorage}
      />
      {warning && (
        <Notice>
          {text('render/lights/outshone')}
          <br />
          {text('render/lights/outshoneAdvice')}
        </Notice>
      )}
      <div className="render-with-buttons">
        <SelectBox
          name={text('render/lights/choice')}
          value={selected?.uuid ?? ''}
          options={lights.map(({ uuid, name }) => ({ value: uuid, name }))}
          onChange={setChosen}
        />
        <IconButton icon="crv-icon-add" name={text('render/lights/add')} onClick={add} />
        <IconButton
          icon="crv-icon-menu-delete"
          name={text('render/lights/remove')}
          disabled={!selected}
          onClick={() => onChange(lights.filter((light) => light !== selected))}
        />
      </div>
      {selected && <LightEditor light={selected} onChange={edit} />}
    </div>
  );
}
