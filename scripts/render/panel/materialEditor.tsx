/*
 * Edits the render material of the selected objects, with rows that depend on the material's type.
 * Every row reports a partial change to onChange, and SelectionMaterial merges it into the meshes
 * of the selection and passes on the new list of objects. Nested settings are replaced as a whole,
 * so the rows for glossy and car paint merge their change into the present settings before
 * reporting it. Nothing is kept in state here.
 */
import { text } from '../../core/texts';
import { CAR_PAINT_PRESETS, fillInCarPaint } from '../carPaints';
import type { RenderMaterialProps, RenderObjectEntry, RenderPanelProps } from '../contracts';
import type { ProfilesStorage } from '../profilesStorage';
import { ProfilesSection } from './profilesSection';
import { bindRows, listChoices, Notice, RestoreDefaultsButton, SettingRow, SliderRow } from './rows';
import { SelectBox } from './widgets';

/**
 * What a material profile stores. The uuid, the defaults and wireframe_supported belong to one
 * particular material and stay out, as does shadow_catcher.
 */
const PROFILE_KEYS = [
  'carpaint_preset',
  'carpaint_settings',
  'glossy_settings',
  'color',
  'emission_color',
  'emission_enable',
  'emission_gain',
  'emission_theta',
  'glass_cauchyc',
  'glass_enable_cauchyc',
  'glass_ior',
  'metal_type',
  'transparency',
  'type',
  'wireframe_enable',
  'wireframe_color',
  'wireframe_width',
] as const;
/**
 * Each type needs its own case in writeType, which writes no type lines for a name it does not
 * know.
 */
const TYPES = ['matte', 'glossy', 'metal', 'glass', 'carpaint', 'mirror'];
/**
 * The chosen name is written unchanged as the name of the fresnel preset, so these are the
 * backend's words and not free labels.
 */
const METALS = ['aluminium', 'silver', 'copper', 'gold', 'amorphous carbon'];
/**
 * The literal types let a key such as ks1 or r3, put together from the layer number, pass as a key
 * of the settings.
 */
const LAYERS = [1, 2, 3] as const;

interface Editing {
  material: RenderMaterialProps;
  onChange(change: Partial<RenderMaterialProps>): void;
}

const choosePaint = (carpaint_preset: string): Partial<RenderMaterialProps> => fillInCarPaint({ carpaint_preset });

function GlossyRows({ material: { glossy_settings }, onChange }: Editing) {
  // The change holds a single field, so the other glossy values have to be spread in or they would
  // be lost.
  const rows = bindRows(glossy_settings, (change) => onChange({ glossy_settings: { ...glossy_settings, ...change } }));
  return [
    rows.color('ks', text('render/material/specular')),
    rows.slider('uroughness', text('render/material/roughnessU'), 0, 1, 0.01),
    rows.slider('vroughness', text('render/material/roughnessV'), 0, 1, 0.01),
    rows.slider('ka', text('render/material/absorption'), 0, 1, 0.01),
    rows.input('d', text('render/material/thickness'), 0, 1000),
    rows.checkbox('multibounce', text('render/material/asperity')),
  ];
}

function GlassRows({ material, onChange }: Editing) {
  const rows = bindRows(material, onChange);
  // The row for the Cauchy value shows only while dispersion is on, just as writeType passes the
  // value on only then.
  return [
    rows.slider('glass_ior', text('render/material/ior'), 1, 4, 0.1),
    rows.checkbox('glass_enable_cauchyc', text('render/material/dispersion')),
    material.glass_enable_cauchyc && rows.slider('glass_cauchyc', text('render/material/cauchy'), 0.001, 0.015, 0.001),
  ];
}

function CarPaintRows({ material: { carpaint_preset, carpaint_settings }, onChange }: Editing) {
  // Editing a single value leaves carpaint_preset as it is, so the box goes on showing the preset
  // the values started from.
  const rows = bindRows(carpaint_settings, (change) =>
    onChange({ carpaint_settings: { ...carpaint_settings, ...change } }),
  );
  const name = text('render/material/types/carpaint');
  const presets = listChoices('render/material/paints', Object.keys(CAR_PAINT_PRESETS));
  // Choosing a preset goes through choosePaint, while the rows below change one value of the
  // settings at a time. They are grouped by property, so the three layers of one property stand
  // together.
  return (
    <>
      <SettingRow name={name}>
        <SelectBox
          name={name}
          value={carpaint_preset}
          options={presets}
          onChange={(preset) => onChange(choosePaint(preset))}
        />
      </SettingRow>
      {rows.color('kd', text('render/color'))}
      {LAYERS.map((layer) => rows.color(`ks${layer}`, text('render/material/layerColor', { layer })))}
      {LAYERS.map((layer) => rows.slider(`r${layer}`, text('render/material/layerFresnel', { layer }), 0, 1, 0.01))}
      {LAYERS.map((layer) => rows.slider(`m${layer}`, text('render/material/layerRoughness', { layer }), 0, 1, 0.01))}
    </>
  );
}

function WireframeRows({ material, onChange }: Editing) {
  const rows = bindRows(material, onChange);
  // The notice appears for a material with a texture map, where writeDiffuse writes the map and no
  // wireframe texture. The switch itself stays usable, so the wires can be turned off again.
  return (
    <>
      {rows.checkbox('wireframe_enable', text('render/material/wireframe'))}
      {material.wireframe_enable && !material.wireframe_supported && (
        <Notice>
          {text('render/material/wireframeTextured')}
          <br />
          {text('render/material/wireframeAdvice')}
        </Notice>
      )}
      {material.wireframe_enable && [
        rows.color('wireframe_color', text('render/material/wireframeColor')),
        rows.slider('wireframe_width', text('render/material/wireframeWidth'), 0.01, 10, 0.01),
      ]}
    </>
  );
}

export function MaterialEditor({ profilesStorage, ...editing }: Editing & { profilesStorage: ProfilesStorage }) {
  const { material, onChange } = editing;
  const { type } = material;
  const rows = bindRows(material, onChange);
  // The color and wireframe rows share this condition because writeType calls writeDiffuse for
  // these two types alone.
  const hasColor = type === 'matte' || type === 'glossy';
  // The defaults hold no type, so the material keeps its present one. They hold no car paint
  // either, which is why that type also fetches the values of its chosen preset again. The clone
  // keeps later edits of nested values away from the defaults.
  const restore = () =>
    onChange({
      ...structuredClone(material.defaults),
      ...(type === 'carpaint' && choosePaint(material.carpaint_preset)),
    });
  // transparency runs from 0 to 1 and is really an opacity, as its row says: 0.25 shows as 25, and
  // moving the slider to 40 stores 0.4. A profile passes through fillInCarPaint before it is
  // applied.
  return (
    <>
      <ProfilesSection
        name={text('render/material/profiles')}
        id="material"
        keys={PROFILE_KEYS}
        values={material}
        setter={(content) => onChange(fillInCarPaint(content))}
        storage={profilesStorage}
      />
      {rows.select('type', text('render/material/type'), listChoices('render/material/types', TYPES))}
      {hasColor && rows.color('color', text('render/color'))}
      {type === 'glossy' && <GlossyRows {...editing} />}
      {type === 'metal' &&
        rows.select('metal_type', text('render/material/types/metal'), listChoices('render/material/metals', METALS))}
      {type === 'glass' && <GlassRows {...editing} />}
      {type === 'carpaint' && <CarPaintRows {...editing} />}
      {hasColor && <WireframeRows {...editing} />}
      <SliderRow
        name={text('render/material/opacity')}
        value={Math.round(100 * material.transparency)}
        onChange={(percent) => onChange({ transparency: percent / 100 })}
        min={0}
        max={100}
        step={1}
        unit="%"
      />
      {rows.checkbox('emission_enable', text('render/material/emission'))}
      {material.emission_enable && [
        rows.color('emission_color', text('render/material/emissionColor')),
        rows.slider('emission_gain', text('render/material/emissionGain'), 0, 1, 0.01),
        rows.slider('emission_theta', text('render/material/emissionTheta'), 1, 90, 1, '°'),
      ]}
      {rows.checkbox('shadow_catcher', text('render/material/shadowCatcher'))}
      <RestoreDefaultsButton onClick={restore} />
    </>
  );
}

/** Shows the first selected object's material; an edit goes to every mesh of every selected object. */
export function SelectionMaterial({ objects, selected_objects, onChange, profilesStorage }: RenderPanelProps) {
  const selected = new Set(selected_objects);
  // The first one in the order of the object list, not in the order of selection. An object
  // without meshes gives nothing to show and leads to the same message as an empty selection.
  const shown = objects.find(({ uuid }) => selected.has(uuid))?.meshes[0]?.materialProps;
  if (!shown) return <p className="render-empty">{text('render/material/noSelection')}</p>;
  // Only the changed fields are spread over each mesh, so meshes keep their differences in all
  // others. A nested field such as glossy_settings arrives complete, so the other meshes then take
  // all its values from the material shown.
  const edit = (change: Partial<RenderMaterialProps>) => {
    const editObject = (object: RenderObjectEntry) => ({
      ...object,
      meshes: object.meshes.map((entry) => ({ ...entry, materialProps: { ...entry.materialProps, ...change } })),
    });
    // Objects outside the selection are passed on as the same references.
    onChange({ objects: objects.map((object) => (selected.has(object.uuid) ? editObject(object) : object)) });
  };
  return <MaterialEditor material={shown} onChange={edit} profilesStorage={profilesStorage} />;
}
