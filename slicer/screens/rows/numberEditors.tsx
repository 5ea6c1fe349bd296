import { classes, RangeInput } from '../controls/basics';
import { Tip } from '../controls/tip';
import { Caption, Covered, type EditorProps, labelWithUnit, TypingField } from './editorParts';
import { FLOAT, getSliderParameters, INT, type NumberKind } from './numberTexts';

type NumberProps = EditorProps & { kind: NumberKind };

/** A setting's number and bounds as texts, and the field that edits it. */
function showNumber({ id, settingDescription, dataSource, disabled, precision, kind }: NumberProps) {
  const boundText = (bound: number | null, isGiven?: boolean) =>
    bound === null ? undefined : kind.toText(bound, precision, isGiven);
  const valueToString = (value: number) => kind.toText(value, precision, dataSource.manualValues[id]);
  const value = valueToString(Number(dataSource.values[id]));
  const min = boundText(dataSource.min[id], dataSource.manualMin[id]);
  const max = boundText(dataSource.max[id], dataSource.manualMax[id]);
  const isOutOfRange = Number(value) < Number(min) || Number(value) > Number(max);
  const enter = (text: string) => {
    const number = kind.parseNumber(text);
    if (number !== undefined) dataSource.setValue(id, number);
  };
  const keep = () => {
    const [number, isOwn] = [dataSource.values[id], dataSource.overriddenValues[id]];
    return () => (isOwn ? dataSource.setValue(id, number) : dataSource.deleteValue(id));
  };
  const field = (
    <TypingField
      aria-label={settingDescription.label}
      aria-invalid={isOutOfRange}
      disabled={disabled}
      value={value}
      onType={enter}
      keep={keep}
    />
  );
  return { value, min, max, isOutOfRange, valueToString, enter, field };
}

function NumberSetting(props: NumberProps) {
  const { min, max, isOutOfRange, field } = showNumber(props);
  return (
    <Tip className={classes('setting-line', isOutOfRange && 'out-of-range')} text={props.whyDisabled}>
      <Caption {...props} text={labelWithUnit(props.settingDescription)} />
      <Covered disabled={props.disabled}>
        {field}
        <div className="setting-bounds">{max === undefined ? min !== undefined && `min ${min}` : `max ${max}`}</div>
      </Covered>
    </Tip>
  );
}

function RangeSetting(props: NumberProps) {
  const { id, dataSource, settingDescription, disabled, kind } = props;
  const { value, min, max, isOutOfRange, valueToString, enter, field } = showNumber(props);
  const bounds = [dataSource.min[id], dataSource.max[id]].map(Number);
  const slider = getSliderParameters(kind, bounds, bounds.map(valueToString).map(Number));
  return (
    <div className={classes('setting-block', isOutOfRange && 'out-of-range')}>
      <Caption {...props} text={labelWithUnit(settingDescription)} />
      <Tip text={props.whyDisabled}>
        <Covered disabled={disabled}>
          <div className="setting-range">
            <div>
              <div className="setting-bounds">
                <span>{min}</span>
                <span>{max}</span>
              </div>
              <RangeInput
                {...slider}
                aria-label={settingDescription.label}
                disabled={disabled}
                value={value}
                onChange={({ target }) => enter(target.value)}
              />
            </div>
            {field}
          </div>
        </Covered>
      </Tip>
    </div>
  );
}

export const FloatSetting = (props: EditorProps) => <NumberSetting {...props} kind={FLOAT} />;
export const IntSetting = (props: EditorProps) => <NumberSetting {...props} kind={INT} />;
export const FloatRangeSetting = (props: EditorProps) => <RangeSetting {...props} kind={FLOAT} />;
export const IntRangeSetting = (props: EditorProps) => <RangeSetting {...props} kind={INT} />;
