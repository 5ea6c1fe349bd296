/*
 * Builds one panel row for each entry of the attribute table. What the panel gives passes through
 * `toValue` into the record's form, and `materials.assign` then writes it into the slots and the
 * record. Colours finish through `gate.finishColor`, while sliders and switches go through a
 * control that is registered at the gate. Colour and slider previews call `assign` directly, so
 * the slots follow before anything is committed.
 */
import { normalizeHex } from '../../ui/widgets/colors';
import { ATTRIBUTES, type Attribute, type AttributeName, type AttributeValue } from './attributes';
import type { EditedMaterials } from './editedMaterials';
import type { MaterialGate } from './materialGate';
import { createRow, type Handler, isColorKept, limitsOf, type Row, readColorChange, toNumber } from './panelRows';

/** Values that show only while a switch is on. */
const SWITCHES: Partial<Record<AttributeName, AttributeName>> = {
  wireframeColor: 'wireframe',
  wireframeThickness: 'wireframe',
  refractivity: 'refractivityEnabled',
};

/** In the form in which the record keeps it; what is none leaves the present one. */
function toValue({ range, picker }: Attribute, given: unknown, present: AttributeValue): AttributeValue {
  if (picker) return normalizeHex(String(given)) ?? present;
  if (range) return toNumber(given, range, Number(present));
  // The present value decides the form: `true` becomes 1 for `wireframe`, which is kept as a
  // number, but stays `true` for `refractivityEnabled`.
  return typeof present === 'boolean' ? Boolean(given) : Number(Boolean(given));
}

function createAttributeRow(attribute: Attribute, materials: EditedMaterials, gate: MaterialGate): Row {
  const { name, range, picker, label } = attribute;
  const take = (given: unknown) => toValue(attribute, given, materials.record[name]);
  const preview: Handler = ({ value }) => {
    // Compared after conversion, so an input that changes nothing neither writes to the slots nor
    // flashes the colouring state.
    if (take(value) === materials.record[name]) return;
    materials.assign(attribute, take(value));
    gate.ending.flashColoringState();
  };
  const switchName = SWITCHES[name];
  // Evaluated at each call, because the current record can change: `refractivity` shows only if
  // the type takes it and `refractivityEnabled` is on.
  const read = () => ({
    value: materials.record[name],
    isShown: materials.takes(attribute) && (!switchName || Boolean(materials.record[switchName])),
  });
  if (picker) {
    const commit: Handler = (event) => {
      materials.assign(attribute, take(event.value));
      const change = readColorChange(event);
      if (!isColorKept(change)) gate.finishColor(picker, change, true);
    };
    // Not under the attribute's name: to tutorials, "color" is the code field inside the picker.
    return createRow({ kind: 'color', name: picker.id, buttonId: picker.id, read, preview, commit }, name);
  }
  const change = gate.addControl({
    read: () => ({ [name]: materials.record[name] }),
    apply: (values) => materials.assign(attribute, take(values[name])),
    labels: label ? { [name]: label } : undefined,
    flashes: true,
    writesBack: true,
  });
  const commit: Handler = ({ value }) => change({ [name]: take(value) });
  const row = { name, parameters: [name], read, commit };
  if (!range) return createRow({ ...row, kind: 'switch' });
  return createRow({ ...row, kind: 'slider', ...limitsOf(range), unit: name === 'opacity' ? '%' : '', preview });
}

export const createAttributeRows = (materials: EditedMaterials, gate: MaterialGate): Map<Attribute, Row> =>
  new Map(ATTRIBUTES.map((attribute) => [attribute, createAttributeRow(attribute, materials, gate)]));
