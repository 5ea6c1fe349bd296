import type { ComponentProps, CSSProperties, ReactNode } from 'react';

export const classes = (...names: (string | false | undefined)[]) => names.filter(Boolean).join(' ');

export const Icon = ({ name }: { name: string }) => <i className={`corvane-icon corvane-${name}`} aria-hidden />;

const SIGNS = { '🔒': 'locked', '🔓': 'unlocked', '➕': 'plus' };

/** Is drawn as an icon: not every system has a font with these signs. */
export const Sign = ({ sign }: { sign: keyof typeof SIGNS }) => (
  <i className={`corvane-icon corvane-${SIGNS[sign]}`}>{sign}</i>
);

/** Points right, and down while something is open. */
export const Caret = ({ isOpen }: { isOpen: boolean }) => (
  <i className={classes('corvane-icon corvane-caret', isOpen && 'open')} aria-hidden />
);

export function IconButton({ icon, label, ...rest }: { icon: string; label: string } & ComponentProps<'button'>) {
  return (
    <button type="button" className="small-button" aria-label={label} title={label} {...rest}>
      <Icon name={icon} />
    </button>
  );
}

export function Button({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" className={classes('btn', className)} {...rest} />;
}

/** Looks like a link, and acts within the page. */
export function LinkButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" className={classes('link', className)} {...rest} />;
}

type CheckBoxProps = Omit<ComponentProps<'input'>, 'onChange'> & { onChange(isChecked: boolean): void };

export function CheckBox({ onChange, children, ...rest }: CheckBoxProps) {
  return (
    <label className="corvane-checkbox">
      <input type="checkbox" {...rest} onChange={({ target }) => onChange(target.checked)} />
      <span className="checkbox-control" />
      {children}
    </label>
  );
}

type PickerProps = Omit<ComponentProps<'select'>, 'onChange'> & {
  entries: readonly { id: string; name: string }[];
  onChange(id: string): void;
};

/** Shows "None" while its value is none of the entries. */
export function Picker({ entries, value = '', onChange, ...rest }: PickerProps) {
  return (
    <select className="crv-form-control" {...rest} value={value} onChange={({ target }) => onChange(target.value)}>
      {!entries.some(({ id }) => id === value) && (
        <option value={value} hidden>
          None
        </option>
      )}
      {entries.map(({ id, name }) => (
        <option key={id} value={id}>
          {name}
        </option>
      ))}
    </select>
  );
}

type RangeProps = ComponentProps<'input'> & Record<'min' | 'max' | 'value', number | string>;

/** A slider whose track is filled as far as its value. */
export function RangeInput(props: RangeProps) {
  const [min, max, value] = [props.min, props.max, props.value].map(Number);
  const share = max > min ? Math.min(1, Math.max(0, (value - min) / (max - min))) : 0;
  const style: CSSProperties & { '--filled': number } = { '--filled': share };
  return <input type="range" className="range" style={style} {...props} />;
}

interface TabsProps<Key> {
  tabs: readonly (readonly [key: Key, text: ReactNode])[];
  current: Key;
  onChoose(key: NoInfer<Key>): void;
  className?: string;
  disabled?: boolean;
}

/** One of a few choices, side by side. */
export function Tabs<Key extends string | number>({ tabs, current, onChoose, className, disabled }: TabsProps<Key>) {
  return (
    <div className={classes('segments', className)}>
      {tabs.map(([key, text]) => (
        <button
          key={key}
          type="button"
          className={classes(key === current && 'active')}
          aria-pressed={key === current}
          disabled={disabled}
          onClick={() => onChoose(key)}
        >
          {text}
        </button>
      ))}
    </div>
  );
}

/** The chooser is new each time, so the same files can be chosen again. */
export function chooseFiles(options: { accept: string; multiple: boolean }, onChosen: (files: File[]) => void): void {
  const chooser = Object.assign(document.createElement('input'), { type: 'file', ...options });
  chooser.onchange = () => {
    if (chooser.files?.length) onChosen([...chooser.files]);
  };
  chooser.click();
}
