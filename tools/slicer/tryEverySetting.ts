// Changes every shown setting on models that suit it, and compares those that change nothing with the ones marked so.
// Run with: npx tsx tools/slicer/tryEverySetting.ts [ids]
import type { SettingValue } from '../../slicer/settings/expression';
import { LISTED_IDS } from '../../slicer/settings/settingLists';
import type { SettingOverrides } from '../../slicer/settings/settingsEvaluator';
import { NO_EFFECT } from './ownSettings';
import { evaluated, PLAIN_PRINTER, tables, trialPrint, type Values } from './trialPrint';
import { SCENES, type Scene } from './trialScenes';

/**
 * Lists the setting before all its descendants, at any depth.
 */
const withChildren = (id: string): string[] => [
  id,
  ...(tables.settingDefinitions[id].children ?? []).flatMap(withChildren),
];

function otherValues(id: string, value: SettingValue): SettingValue[] {
  const { type, options } = tables.settingDefinitions[id];
  if (options) return options.map((option) => option.id).filter((option) => option !== value);
  if (typeof value === 'boolean') return [!value];
  if (type === 'polygons') return ['[[[-50,-50],[50,-50],[50,50],[-50,50]]]'];
  if (type === 'polygon') return ['[[-50,-50],[50,-50],[50,50],[-50,50]]'];
  if (typeof value === 'string') return ['M84'];
  // Tries smaller, larger and fixed values within a range that leaves out zero and negatives. A
  // whole number 1 gives 0.6, 2, 8, 1 and 100; rounding, dropping repeats and dropping the present
  // value leave 2, 8 and 100.
  const others = [value * 0.6, value + 1, value * 3 + 5, 1, 100].filter((other) => other > 0 && other < 1e4);
  return [...new Set(others.map((other) => (type === 'float' ? other : Math.round(other))))].filter(
    (other) => other !== value,
  );
}

/** The file, or the check that it failed. */
async function outcomeOf(scene: Scene, change: Values): Promise<string> {
  // Later spreads win: the change under trial beats the scene, and the scene beats the printer.
  const values = { ...PLAIN_PRINTER, ...scene.values, ...change };
  try {
    const print = await trialPrint(scene.objects, values);
    return values['__crv_output_type'] === 'x3g' ? Buffer.from(print.toX3g()).toString('latin1') : print.gcode;
  } catch (error) {
    // A failure counts as an outcome too, so a setting that makes slicing fail is seen to act.
    return String(error);
  }
}

const trials: (SettingOverrides & { scene: Scene; outcome: string })[] = [];
for (const scene of SCENES) {
  // The evaluated values and conditions are kept with the unchanged outcome, so each scene's
  // baseline is sliced just once.
  const { values } = evaluated({ ...PLAIN_PRINTER, ...scene.values });
  trials.push({ scene, ...values, outcome: await outcomeOf(scene, {}) });
}

/** A setting that is not marked must act where its row is enabled. */
async function acts(id: string): Promise<boolean> {
  for (const { scene, values, enabled, outcome } of trials) {
    // Marked settings are disabled in every scene by their mark, so they have to be tried
    // regardless; otherwise a wrong mark would never show.
    if (!enabled[id] && !NO_EFFECT.includes(id)) continue;
    for (const value of otherValues(id, values[id]))
      if ((await outcomeOf(scene, { [id]: value })) !== outcome) return true;
  }
  return false;
}

const asked = process.argv.slice(2);
/**
 * Ids given by hand are tried without their children. The set drops ids that are both listed and
 * reached through a parent.
 */
const ids = asked.length > 0 ? asked : [...new Set(LISTED_IDS.flatMap(withChildren))];
for (const id of ids) {
  const isActing = await acts(id);
  // Acting and unmarked, or idle and marked, is as it should be. The other two cases are reported
  // and make the exit code 1, but the loop goes on.
  if (isActing !== NO_EFFECT.includes(id)) continue;
  console.log(isActing ? `${id} is marked, but acts` : `${id} changes nothing, but is not marked`);
  process.exitCode = 1;
}
console.log(`${ids.length} settings tried, ${NO_EFFECT.length} are marked.`);
