import type { RenderPanelProps } from '../contracts';
import { FILM_KEYS, SCENE_KEYS } from '../renderSettings';

type Change = Partial<RenderPanelProps>;

/** A rename alone changes nothing in the scene. */
function changesLights({ lights }: Change, before: RenderPanelProps): boolean {
  if (!lights) return false;
  if (lights.length !== before.lights.length) return true;
  const withoutNames = (list: typeof lights) => JSON.stringify(list.map((light) => ({ ...light, name: '' })));
  const isRenamed = lights.some(({ name }, at) => name !== before.lights[at].name);
  return !isRenamed || withoutNames(lights) !== withoutNames(before.lights);
}

function changesLayout({ objects }: Change, before: RenderPanelProps): boolean {
  const listSizes = (list: RenderPanelProps['objects']) =>
    list.map(({ baking_width, baking_height }) => `${baking_width}x${baking_height}`).join();
  return objects !== undefined && listSizes(objects) !== listSizes(before.objects);
}

/** What a change of the panel calls for. */
export function judgeChange(change: Change, before: RenderPanelProps) {
  const { final_width = before.final_width, final_height = before.final_height } = change;
  return {
    aspect: final_width / final_height !== before.final_width / before.final_height,
    scene: SCENE_KEYS.some((key) => key in change) || changesLights(change, before),
    layout: changesLayout(change, before),
    film: FILM_KEYS.some((key) => change[key] !== undefined),
  };
}
