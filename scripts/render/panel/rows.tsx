import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import type { Vector3 } from 'three';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { Rgb } from '../contracts';
import {
  type Choice,
  ColorSwatch,
  type Field,
  IconButton,
  NumberBox,
  type NumberBoxProps,
  type Range,
  SelectBox,
  SliderControl,
  Toggle,
  type ToggleProps,
} from './widgets';

export function SettingRow({ name, children }: { name: string; children?: ReactNode }) {
  return (
    <div className="panel-row wide">
      <span className="panel-note">{name}</span>
      {children}
    </div>
  );
}

/** Further controls stand before the slider. */
export function SliderRow({ children, ...field }: NumberBoxProps & Range & { children?: ReactNode }) {
  return (
    <div className="panel-row">
      <span className="panel-note">{field.name}</span>
      <div className="render-slider">
        {children}
        <SliderControl {...field} />
      </div>
      <NumberBox {...field} />
    </div>
  );
}

export function SwitchRow(field: ToggleProps) {
  return (
    <div className="panel-row panel-switch">
      <span className="panel-note">{field.name}</span>
      <Toggle {...field} />
    </div>
  );
}

type KeysOf<Values, Kind> = { [Key in keyof Values]-?: Values[Key] extends Kind ? Key : never }[keyof Values];

/** Makes the rows of a record's members; each reports its member alone. */
export function bindRows<Values>(values: Values, onChange: (change: Partial<Values>) => void) {
  // The types of the keys say what the members hold, which the checker cannot follow into a record of any type.
  const field = <Kind,>(key: KeysOf<Values, Kind>, name: string): Field<Kind> => ({
    name,
    value: values[key] as Kind,
    onChange: (value) => onChange({ [key]: value } as Partial<Values>),
  });
  const row = (name: string, control: ReactNode) => (
    <SettingRow key={name} name={name}>
      {control}
    </SettingRow>
  );
  return {
    field,
    slider: (key: KeysOf<Values, number>, name: string, min: number, max: number, step: number, unit = '') => (
      <SliderRow key={name} {...field<number>(key, name)} min={min} max={max} step={step} unit={unit} />
    ),
    length: (key: KeysOf<Values, number>, name: string, min: number, max: number, step: number) => (
      <SliderRow key={name} {...field<number>(key, name)} min={min} max={max} step={step} isLength />
    ),
    input: (key: KeysOf<Values, number>, name: string, min: number, max: number) =>
      row(name, <NumberBox {...field<number>(key, name)} min={min} max={max} />),
    checkbox: (key: KeysOf<Values, boolean>, name: string) => <SwitchRow key={name} {...field<boolean>(key, name)} />,
    color: (key: KeysOf<Values, Rgb>, name: string) => row(name, <ColorSwatch {...field<Rgb>(key, name)} />),
    select: (key: KeysOf<Values, string>, name: string, options: readonly Choice<string>[]) =>
      row(name, <SelectBox {...field<string>(key, name)} options={options} />),
  };
}

/** Choices whose names stand in one branch of the dictionary, under their values. */
export const listChoices = <const Value extends string>(branch: string, values: readonly Value[]): Choice<Value>[] =>
  values.map((value) => ({ value, name: text(`${branch}/${value}`) }));

export function Notice({ children }: { children: ReactNode }) {
  return (
    <p className="panel-note tool-note">
      <i className="crv-icon-info" />
      <span>{children}</span>
    </p>
  );
}

export function RestoreDefaultsButton({ onClick }: { onClick(): void }) {
  return (
    <button type="button" className="btn" name="restore" onClick={onClick}>
      {text('render/restoreDefaults')}
    </button>
  );
}

/** By how many pixels the pointer may move in a click. */
const CLICK_TREMBLE = 5;

/** Switched on, it takes the point of the scene under the next click; any click switches it off. */
export function MagnetButton({ onPick }: { onPick(point: Vector3): void }) {
  const [isOn, setOn] = useState(false);
  const pick = useEffectEvent((event: MouseEvent) => {
    if (event.target instanceof Element && event.target.closest('.render-magnet.active')) return;
    setOn(false);
    const hit = event.target === Services.rendererService.canvas && Services.threejsService.pickObject(event);
    if (hit) onPick(hit.point);
  });
  useEffect(() => {
    if (!isOn) return;
    const listeners = new AbortController();
    const options = { capture: true, signal: listeners.signal };
    let press = { clientX: 0, clientY: 0 };
    const hasMoved = ({ clientX, clientY }: MouseEvent) =>
      Math.hypot(clientX - press.clientX, clientY - press.clientY) > CLICK_TREMBLE;
    window.addEventListener(
      'pointerdown',
      (event) => {
        press = event;
      },
      options,
    );
    // Whoever turns the view is still on the way to the point.
    window.addEventListener('click', (event) => hasMoved(event) || pick(event), options);
    return () => listeners.abort();
  }, [isOn]);
  const className = `render-magnet ${isOn ? 'active' : 'allow-hotkeys'}`;
  return (
    <IconButton
      icon="crv-icon-render-magnet"
      name={text('render/pickPoint')}
      className={className}
      onClick={() => setOn(!isOn)}
    />
  );
}
