/*
 * Records the presses of buttons and hotkeys as tutorial steps: each function words a title and an
 * instruction, and passes them with the data for playback to `recording.addStep`. Phrases are
 * written to follow the word "to". Names between bars, such as |planeName|, stay in the text as
 * keywords, because what they stand for is worked out when the step is played.
 */
import { LOAD_IMAGE_BUTTON } from '../../../kernel/tutorial/embeddedFiles';
import type { ParameterValues } from '../../../kernel/tutorial/steps';
import { recording } from './recording';

/** The phrase goes on from "to": "add new plane". */
type Button = [buttonId: string, buttonName: string, phrase: string];

const MENUS = ['Edit', 'File', 'View'];

/**
 * A known menu goes before the other forms: "Undo" with the phrase "go back", Ctrl+Z and Edit
 * gives "From the Edit Menu on the Top Toolbar click Undo or use shortcut Ctrl+Z to go back." An
 * unknown or missing menu falls through to the plain button forms.
 */
function describePress([id, name, phrase]: Button, hotKey: string | undefined, menu = ''): string {
  const shortcut = hotKey === undefined ? '' : ` or use shortcut ${hotKey}`;
  if (MENUS.includes(menu)) return `From the ${menu} Menu on the Top Toolbar click ${name}${shortcut} to ${phrase}.`;
  if (shortcut) return `Click ${name} button to ${phrase}${shortcut} .`;
  return id === 'selectionSettings' ? `Click on ${name} to ${phrase}.` : `Click ${name} button to ${phrase}.`;
}

export function recordPressButton(
  ...[buttonId, buttonName, phrase, hotKey, category, menu, noGroup]: [
    ...Button,
    hotKey: string | undefined,
    category: string,
    menu?: string,
    noGroup?: boolean,
  ]
): void {
  // With `noGroup` the group is false instead of a heading.
  recording.addStep('pressButton', {
    group: !noGroup && `Use ${buttonName}.`,
    title: `Click on ${buttonName}.`,
    description: describePress([buttonId, buttonName, phrase], hotKey, menu),
    category,
    data: { buttonId, buttonName },
  });
}

export function recordPressToolButton(
  ...[buttonId, buttonName, phrase, category, place, extra]: [
    ...Button,
    category: string,
    place?: string,
    additionalData?: ParameterValues | null,
  ]
): void {
  recording.addStep('pressToolButton', {
    title: `Click on ${buttonName}.`,
    description: `Click ${buttonName} button to ${phrase}${place ? ` (this button can be found in ${place})` : ''}.`,
    category,
    // May hold whole files, which are not worth a round through text.
    data: { additionalData: structuredClone(extra ?? null), buttonId, buttonName },
  });
}

export function recordPressObjectButton(
  ...[buttonId, buttonName, phrase, category, uuid]: [...Button, category: string, uuid: string]
): void {
  // The uuid is turned into a key, the form in which playback looks up the object and its name.
  recording.addStep('pressObjectButton', {
    title: `Click on ${buttonName}.`,
    description: `Click ${buttonName} button to ${phrase} |objectsName|.`,
    category,
    data: { buttonId, buttonName, objectKey: recording.keyOf(uuid) },
  });
}

export function recordPressPlaneButton(
  ...[buttonId, buttonName, phrase, category, planeIndex, isBasicDrawing = false, isCutWithPlane = false]: [
    ...Button,
    category: string,
    planeIndex: number,
    isBasicDrawing?: boolean,
    isCutWithPlane?: boolean,
  ]
): void {
  // The plane is known by its index, and both flags are false unless given.
  recording.addStep('pressPlaneButton', {
    title: `Click on ${buttonName}.`,
    description: `Click |planeName| ${buttonName} button to ${phrase} (this button can be found in Plane Settings).`,
    category,
    data: { buttonId, buttonName, isBasicDrawing, isCutWithPlane, planeIndex },
  });
}

export function recordPressHotKey(hotKeyId: string, hotKeyName: string, phrase: string, category: string): void {
  recording.addStep('pressHotKey', {
    title: `Press ${hotKeyName} hotkey.`,
    description: `Press ${hotKeyName} to ${phrase}.`,
    category,
    data: { hotKeyId, hotKeyName },
  });
}

/** The kind is "referenceImage" or "imageTo3D"; the picture is a data URL. */
export function recordImageLoad(kind: string, imageName: string, picture: string): void {
  // Any kind but "referenceImage" is recorded as the choice of an image for a new object.
  const [name, category] = kind === 'referenceImage' ? ['Add Image', kind] : ['Select Image', 'objectCreate'];
  const entry = { imageName, id: '', url: '', imageSrc: picture };
  // One load becomes two steps, in this order: the press of the usual button, then a button that
  // carries the picture in its additional data, so playback doesn't need the learner's own file.
  recordPressToolButton('loadImageButton', name, 'load new image', category);
  recordPressToolButton(LOAD_IMAGE_BUTTON, 'Load Image From Tutorial', 'add image', category, undefined, entry);
}
