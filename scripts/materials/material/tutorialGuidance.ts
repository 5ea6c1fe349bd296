import { Services } from '../../core/services';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { entriesOf, MAP_ROWS } from './mapKinds';
import { type Row, readAwaitedValue } from './panelRows';

/** What a playing tutorial locks. */
export interface TutorialLocks {
  isTutorialPlaying: boolean;
  blockedByTutorialsFeatures: Record<string, boolean>;
  blockedByTutorialsButtons: Record<string, boolean>;
  blockedByTutorialsDropdowns: Record<string, boolean>;
}

/** The drop-downs with a lock of their own, by the names of their rows. */
const DROPDOWNS: Readonly<Record<string, string>> = {
  activeMaterial: 'activeMaterial',
  settings: 'mainDropdown',
  materialType: 'materialType',
  mapSettings: 'mapSettings',
  target: 'target',
};

/** The map that the active step asks to apply. */
export function readAskedMap(): { kind: unknown; id: unknown } | undefined {
  const { tutorialModeService: player } = Services;
  if (!isTutorialPlaying() || !player.isButtonPressAvailable('applyMap')) return undefined;
  const data = player.getAdditionalData();
  return data ? { kind: data['type'], id: data['mapId'] } : undefined;
}

/** Open while the step waits for an option other than the chosen one. */
function isDropdownOpen({ name, options = [] }: Row): boolean {
  if (name === 'target') return Services.tutorialModeService.isObjectReferenceChangeAvailable();
  return readAwaitedValue(name) !== undefined && !options.some(({ selected, highlighted }) => selected && highlighted);
}

function lockRow(row: Row, locks: TutorialLocks): boolean {
  const { tutorialModeService: player } = Services;
  const { name, buttonId, parameters = [] } = row;
  const isPlaying = locks.isTutorialPlaying;
  const expected = (isPlaying && player.getAvailableParameters()) || {};
  for (const one of parameters) locks.blockedByTutorialsFeatures[one] = isPlaying && expected[one]?.validated !== false;
  if (buttonId) {
    locks.blockedByTutorialsButtons[buttonId] = isPlaying && !player.isButtonPressAvailable(buttonId);
    return locks.blockedByTutorialsButtons[buttonId];
  }
  // A row that no step can ask for is out of reach while a tutorial plays.
  if (parameters.length === 0 && !Object.hasOwn(DROPDOWNS, name)) return isPlaying;
  if (!Object.hasOwn(DROPDOWNS, name)) return parameters.every((one) => locks.blockedByTutorialsFeatures[one]);
  locks.blockedByTutorialsDropdowns[DROPDOWNS[name]] = isPlaying && !isDropdownOpen(row);
  return locks.blockedByTutorialsDropdowns[DROPDOWNS[name]];
}

/** Locks what the active step doesn't ask for, and marks what it does, down to the tile. */
export function updateTutorialBlocking(rows: readonly Row[], locks: TutorialLocks): void {
  locks.isTutorialPlaying = isTutorialPlaying();
  for (const row of rows) {
    row.isLocked = lockRow(row, locks);
    row.isAwaited = locks.isTutorialPlaying && !row.isLocked;
  }
  const asked = readAskedMap();
  for (const { kind } of MAP_ROWS) {
    for (const entry of entriesOf(kind)) entry.highlightedByTutorial = asked?.kind === kind && asked.id === entry.id;
  }
}
