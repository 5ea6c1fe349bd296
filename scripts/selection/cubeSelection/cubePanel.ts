import type { Tool } from '../../tools/tool';
import { createPanelMembers } from '../../tools/toolPanel';
import { tellControl } from '../../ui/widgets/controlEvent';
import { type CutBox, RANGES } from './cutBox';

/** Per range the ids of its slider and of its two boxes. */
const CONTROL_IDS = [
  ['cube_left_right', 'left_editable', 'right_editable'],
  ['cube_top_bottom', 'bottom_editable', 'top_editable'],
  ['cube_front_back', 'front_editable', 'back_editable'],
] as const;

/** Of the sliders, in the unit that they show. */
const STEPS = { mm: 1, in: 0.01, percent: 1 };

interface PanelHandlers {
  /** The box has taken over what the panel shows. */
  changed(): void;
  /** A slider was taken, or let go. */
  held(isHeld: boolean): void;
}

export function createCubePanel(tool: Tool, box: CutBox, isMeshSelected: boolean, { changed, held }: PanelHandlers) {
  const range = () => ({ value: { low: 0, high: 0 }, max: 0 });
  const toggle = (name: string) => ({ name, value: true, valueChanged: (): void => model.handleParameterChange() });
  const model = {
    ...createPanelMembers(tool),
    isMeshSelected,
    units: box.settings.units,
    unitText: '',
    step: 1,
    parameters: {
      cubeLeftRight: range(),
      cubeTopBottom: range(),
      cubeFrontBack: range(),
      exactSelection: toggle('exactSelection'),
      transparency: toggle('transparency'),
    },
    handleParameterChange(): void {
      const { parameters } = model;
      for (const name of RANGES) box.setSides(name, parameters[name].value);
      Object.assign(box.settings, {
        exactSelection: parameters.exactSelection.value,
        transparency: parameters.transparency.value,
      });
      changed();
    },
    unitChanged() {
      box.setUnits(model.units);
      changed();
    },
    sliderTaken: () => held(true),
    sliderReleased() {
      held(false);
      model.handleParameterChange();
    },
    showBox() {
      const { parameters } = model;
      model.units = box.settings.units;
      model.unitText = box.unit === 'percent' ? '%' : box.unit;
      model.step = STEPS[box.unit];
      parameters.exactSelection.value = box.settings.exactSelection;
      parameters.transparency.value = box.settings.transparency;
      for (const [axis, { limit: max }] of box.scales.entries()) {
        const [slider, lowBox, highBox] = CONTROL_IDS[axis];
        const sides = box.settings[RANGES[axis]];
        tellControl(slider, 'slider:limits-changed', { newLimits: { min: 0, max, step: model.step } });
        tellControl(lowBox, 'leftbox:limits-changed', {
          newLimits: { min: 0, max, value: sides.low },
          skipValueUpdate: true,
        });
        tellControl(highBox, 'rightbox:limits-changed', {
          newLimits: { min: 0, max, value: sides.high },
          skipValueUpdate: true,
        });
        Object.assign(parameters[RANGES[axis]], { max, value: { ...sides } });
      }
    },
  };
  model.showBox();
  return model;
}

export type CubePanel = ReturnType<typeof createCubePanel>;
