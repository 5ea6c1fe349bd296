import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Quaternion, Vector3 } from 'three';
import { isTakenBack, toPlainNumber } from '../../shared/typedNumbers';
import type { Placement } from '../objects/objectsMetadata';
import { maxOf, minOf, type Positions, Prop } from '../objects/positions';
import type { Solid } from '../preview/solid';
import { Button, Caret, CheckBox, classes, RangeInput } from './controls/basics';
import { useObserved } from './hooks';

const PLACE_SURFACE_PRIORITY = 1000;
const DOWN = new Vector3(0, 0, -1);
/** A limit that is computed as 249.99999999999997 still takes 250. */
const ROUNDING = 1e-9;

interface FieldProps {
  model: Positions;
  field: Prop;
  label: string;
}

const limitsOf = ({ model, field }: FieldProps) => [
  model.getValue(minOf(field)) - ROUNDING,
  model.getValue(maxOf(field)) + ROUNDING,
];

/** React calls every input a change; the browser's own "change" tells when a value is committed. */
function useCommit({ model, field }: FieldProps) {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    const listening = new AbortController();
    input.current?.addEventListener('change', () => model.onValueChange(field), { signal: listening.signal });
    return () => listening.abort();
  }, [model, field]);
  return input;
}

const showNumber = (value: number) => String(Math.round(value));

/** Keeps what is typed until Enter, or until the focus leaves: a rewritten "12." would turn 12.5 into 125. */
function Text(props: FieldProps) {
  const { model, field, label } = props;
  const input = useRef<HTMLInputElement>(null);
  /** The placement before the first number that was accepted, and the text that stood for it. */
  const start = useRef<{ placement: Placement; text: string }>(undefined);
  const rewrite = () => {
    if (input.current && !start.current) input.current.value = showNumber(model.getValue(field));
  };
  useLayoutEffect(rewrite);
  const enter = (text: string, event: Event) => {
    const before = start.current ?? { placement: model.object.placement, text: showNumber(model.getValue(field)) };
    const isAsBefore = isTakenBack(event) && text === before.text;
    const number = Number.parseFloat(toPlainNumber(text));
    const [min, max] = limitsOf(props);
    if (!isAsBefore && number >= min && number <= max) {
      start.current = before;
      model.onValueInput(field, number);
      // The 30 on the way to a 300 that is too large was not meant.
    } else if (start.current) model.restore(before.placement);
  };
  // The browser's "change" would not come for a text that was rewritten meanwhile.
  const commit = () => {
    if (start.current) model.onValueChange(field);
    start.current = undefined;
    rewrite();
  };
  const giveUp = () => {
    if (start.current) model.restore(start.current.placement);
    commit();
    input.current?.select();
  };
  return (
    <input
      ref={input}
      className="crv-form-control"
      inputMode="decimal"
      aria-label={label}
      disabled={model.isFixed(field)}
      onInput={({ currentTarget, nativeEvent }) => enter(currentTarget.value, nativeEvent)}
      onKeyDown={({ key }) => {
        if (key === 'Enter') commit();
        if (key === 'Escape') giveUp();
      }}
      onBlur={commit}
    />
  );
}

function Slider(props: FieldProps) {
  const { model, field, label } = props;
  const [min, max] = limitsOf(props);
  return (
    <RangeInput
      ref={useCommit(props)}
      aria-label={label}
      disabled={model.isFixed(field)}
      min={Math.ceil(min)}
      max={Math.floor(max)}
      step={1}
      value={model.getValue(field)}
      onChange={({ target }) => model.onValueInput(field, target.valueAsNumber)}
    />
  );
}

function SliderRow({ axis, ...props }: FieldProps & { axis?: string }) {
  return (
    <div className="placement-row">
      <span>{axis}</span>
      <Slider {...props} />
      <Text {...props} />
    </div>
  );
}

function PlaceSurface({ model, solid }: { model: Positions; solid: Solid }) {
  const [isArmed, setArmed] = useState(false);
  useLayoutEffect(() => {
    if (!isArmed) return;
    const layFlat = (event: MouseEvent) => {
      setArmed(false);
      const normal = solid.pickNormal(event);
      if (normal) model.setRotationFromQuaternion(new Quaternion().setFromUnitVectors(normal, DOWN));
      return true;
    };
    solid.renderer.addEventListener('click', layFlat, PLACE_SURFACE_PRIORITY);
    return () => solid.renderer.removeEventListener('click', layFlat);
  }, [isArmed, model, solid]);
  return (
    <Button className={classes(isArmed && 'btn-main')} onClick={() => setArmed(!isArmed)}>
      {isArmed ? 'Click on surface' : 'Place surface on plate'}
    </Button>
  );
}

export function PositionsUI({ model, solid }: { model: Positions; solid: Solid }) {
  useObserved(model.onChange);
  useLayoutEffect(() => {
    const removeByKey = ({ key, target, repeat }: KeyboardEvent) => {
      const isTaken = target instanceof Element && target.closest('input:not([type=range], [type=checkbox]), dialog');
      // Some keyboards have the one key and some the other under that name.
      if (['Delete', 'Backspace'].includes(key) && !repeat && !isTaken) solid.objectsManager.remove(model.object);
    };
    window.addEventListener('keydown', removeByKey);
    return () => window.removeEventListener('keydown', removeByKey);
  }, [model, solid]);
  const [isRotationOpen, setRotationOpen] = useState(false);
  const rows = (title: string, first: Prop, axes: string) =>
    [...axes].map((axis, index) => (
      <SliderRow key={axis} model={model} field={first + index} axis={axis} label={`${title} ${axis}`} />
    ));
  return (
    <aside className="side-panel right" aria-label="Placement">
      <div className="side-panel-content">
        <div className="panel-section">
          <div className="section-title">Position offset, mm</div>
          {rows('Position', Prop.Position_X, 'XY')}
          <CheckBox checked={model.getCenterObject()} onChange={(isChecked) => model.setCenterObject(isChecked)}>
            Center object
          </CheckBox>
        </div>
        <div className="panel-section">
          <div className="section-title">Scale, %</div>
          <SliderRow model={model} field={Prop.Scale_Factor} label="Scale" />
        </div>
        <div className="panel-section">
          <div className="section-title">Size, mm</div>
          <div className="placement-sizes">
            {[...'XYZ'].map((axis, index) => (
              <div key={axis}>
                <span>{axis}</span>
                <Text model={model} field={Prop.Size_X + index} label={`Size ${axis}`} />
              </div>
            ))}
          </div>
        </div>
        <div className="panel-section">
          <button
            type="button"
            className="section-title"
            aria-expanded={isRotationOpen}
            onClick={() => setRotationOpen(!isRotationOpen)}
          >
            Manual rotation &nbsp;
            <Caret isOpen={isRotationOpen} />
          </button>
          {isRotationOpen && rows('Rotation', Prop.Rotation_X, 'XYZ')}
        </div>
        <div className="panel-section">
          <PlaceSurface model={model} solid={solid} />
          <Button onClick={() => model.restoreDefaults()}>Restore defaults</Button>
          <Button className="danger" onClick={() => solid.objectsManager.remove(model.object)}>
            Delete this object
          </Button>
        </div>
      </div>
    </aside>
  );
}
