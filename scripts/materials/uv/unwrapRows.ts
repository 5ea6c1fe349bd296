/*
 * Defines the rows of the UV page and ties each one to a setting, to the section or to the
 * unwrapping service. Settings live in three places: the section's settings, the panel options and
 * the service. The callbacks read them at each call, so visibility follows the current mode and
 * the state of the layout. createUnwrapRows makes each row once and hands it out twice, as a row
 * with a place on the page and as a named handler, so both ways end in the same `commit`.
 */
import { ISLAND_TRANSFORMATIONS } from '../../../kernel/uv/islandDeforming';
import { Services } from '../../core/services';
import type { Range } from '../material/attributes';
import type { MaterialGate } from '../material/materialGate';
import type { PanelOptions } from '../material/panelOptions';
import { createChoice, createRow, type Handler, type Row } from '../material/panelRows';
import { UnwrapControls } from './unwrapControls';
import type { UnwrapSection } from './unwrapSection';

const GENERATE_MODES = [
  { value: 'mapping', label: 'Mapping' },
  { value: 'unwrapping', label: 'Unwrap' },
  { value: 'editUV', label: 'Edit' },
] as const;
const UNWRAPPING_MODES = [
  { value: 'auto', label: 'Auto' },
  { value: 'manual', label: 'Manual' },
] as const;
const GIZMO_MODES = [
  { value: 'profile', label: 'Profiles' },
  { value: 'texture', label: 'Texture' },
] as const;
/**
 * The label is the value with its first letter raised, so an added transformation needs no text
 * here.
 */
const TRANSFORMATIONS = ISLAND_TRANSFORMATIONS.map((value) => ({
  value,
  label: value.charAt(0).toUpperCase() + value.slice(1),
}));

const PADDING: Range = [0, 2, 0.1];
const PACKING_MARGIN: Range = [0, 0.5, 0.01];

/**
 * Looked up at each call, so the service isn't needed yet when this module is loaded.
 */
const service = () => Services.uvUnwrappingService;

interface RowSources {
  section: UnwrapSection;
  controls: UnwrapControls;
  gate: MaterialGate;
  options: PanelOptions;
}

function createTransformationRow({ section, gate, options }: RowSources): Row {
  const row = createChoice(gate, {
    parameter: 'transformation',
    textsName: 'uv/transformation',
    comparedBy: 'value',
    options: () => TRANSFORMATIONS,
    // Asks the service, which holds the active transformation; there is no second copy in the
    // settings that could differ.
    current: () => TRANSFORMATIONS.find(({ value }) => value === service().getActiveTransformation()),
    choose: ({ value }) => service().setActiveTransformation(value),
  });
  const isShown = () => section.isEditable() && options.gizmoMode === 'profile';
  // createChoice is given no condition for showing the row, so it is added to whatever its own
  // `read` returns.
  return { ...row, read: () => ({ ...row.read(), isShown: isShown() }) };
}

function createModeRows(sources: RowSources) {
  const { section, controls, options } = sources;
  // This is the section's own object, not a copy: writing to it changes the section. The section
  // has to keep this object, because the rows would go on using it if it were exchanged.
  const { settings } = section;
  return {
    generate: controls.createSwitch({
      parameter: 'uvGenerateMode',
      recordedLabel: 'UV Generate Mode',
      options: GENERATE_MODES,
      current: () => settings.generateMode,
      choose: (mode) => {
        settings.generateMode = mode;
        // The mode is set first, so whatever runs while the preview is being stopped already sees
        // the new one.
        section.stopUnwrapPreview();
      },
    }),
    unwrapping: controls.createSwitch({
      parameter: 'uvUnwrappingMode',
      recordedLabel: 'UV Unwrapping Mode',
      options: UNWRAPPING_MODES,
      current: () => settings.unwrappingMode,
      choose: (mode) => {
        settings.unwrappingMode = mode;
        section.stopUnwrapPreview();
      },
      // Choosing between automatic and manual has a meaning only while the page is set to
      // unwrapping.
      isShown: () => settings.generateMode === 'unwrapping',
    }),
    gizmos: controls.createSwitch({
      parameter: 'showGizmos',
      options: GIZMO_MODES,
      current: () => options.gizmoMode,
      choose: (mode) => {
        // Kept in the options for the rows, and passed to the service for what is visible in the
        // scene. The transformation row depends on it as well and disappears with 'texture'.
        options.gizmoMode = mode;
        service().setVisibleGizmos(mode);
      },
      isShown: section.isEditable,
    }),
    transformation: createTransformationRow(sources),
  };
}

function createValueRows({ section, controls }: RowSources) {
  const { settings } = section;
  // Sliders of this sort only store their number. Nothing is computed on a change: packUV, for
  // one, reads its margin when its button is pressed.
  const held = (name: 'uvPadding' | 'uvPackingMargin') => ({
    read: () => settings[name],
    write: (value: number) => {
      settings[name] = value;
    },
  });
  return {
    padding: controls.createSlider('uvPadding', PADDING, 'Margin between UV islands', {
      ...held('uvPadding'),
      isShown: () => section.isIn('auto'),
    }),
    packingMargin: controls.createSlider('uvPackingMargin', PACKING_MARGIN, 'Margin between UV Packing islands', {
      ...held('uvPackingMargin'),
      isShown: section.isEditable,
    }),
    loopFinding: controls.createToggle('loopFinding', 'Automatic Loop Finding', {
      read: () => settings.loopFinding,
      write: (isOn) => {
        // The setting is what the row reads back; the service gets the same value, so the two stay
        // equal.
        settings.loopFinding = isOn;
        service().setLoopFinding(isOn, true);
      },
      // Hidden as soon as a layout is open, even in manual mode.
      isShown: () => section.isIn('manual') && !service().isActive(),
    }),
  };
}

function createOptionRows({ section, controls, options }: RowSources) {
  return {
    applyToAll: controls.createToggle('applyToAllMaterials', 'Apply to all materials', {
      read: () => options.applyToAllMaterials,
      write: (isOn) => {
        options.applyToAllMaterials = isOn;
        // An open layout is built anew, and only after the option has been set, so that it covers
        // the right materials. The result is returned so that it reaches the gate through `apply`.
        // Without an open layout the choice is just kept for the next one.
        return service().isActive() ? section.startUnwrapPreview() : undefined;
      },
      // With a single material there is nothing to choose, and the mapping mode doesn't offer it
      // either.
      isShown: () => section.settings.generateMode !== 'mapping' && section.hasSeveralMaterials(),
    }),
    colorProfiles: controls.createToggle('colorProfiles', 'Color Profiles', {
      read: () => options.colorProfiles,
      write: (isOn) => {
        options.colorProfiles = isOn;
        service().updateProfileColors(isOn);
      },
      isShown: section.isEditable,
    }),
    islandList: controls.createIslandList(section.isEditable),
  };
}

/** The buttons that open the layout, and those of the seams along which it is cut. */
function createOpeningButtons({ section, controls }: RowSources) {
  const isManual = () => section.isIn('manual');
  // Shared by three buttons, each shown in another mode: generateUV in auto, unwrapUV in manual
  // and editUV in editUV. Unlike the restart by applyToAll, it passes true.
  const unwrap = () => section.startUnwrapPreview(true);
  return {
    createProfileFromUV: controls.createButton('mappingPreview', 'Preview', 'preview UV', () =>
      section.previewMapping(),
    ),
    addSeams: controls.createButton('addSeams', 'Add/Edit Seams', 'add seams', () => section.addSeams(), {
      action: 'Add Seams',
      // Takes turns with the next button: while seams are being picked this one gives way to
      // finalizeSeamsAdding, and it returns when the picking ends.
      isShown: () => isManual() && section.picking !== 'seams',
    }),
    finalizeSeamsAdding: controls.createButton(
      'finalizeSeamsAdding',
      'Finalize Seams Adding',
      'finalize seams adding',
      () => section.finalizeSeams(),
      { isShown: () => section.picking === 'seams' },
    ),
    removeSeams: controls.createButton('removeSeams', 'Remove Seams', 'remove all seams', () => section.removeSeams(), {
      isShown: isManual,
    }),
    generateUV: controls.createButton('generateUV', 'Unwrap', 'generate UV', unwrap, {
      isShown: () => section.isIn('auto'),
    }),
    unwrapUV: controls.createButton('unwrap', 'Unwrap', 'unwrap object', unwrap, { isShown: isManual }),
    editUV: controls.createButton('editUVPreview', 'Preview', 'preview UV', unwrap, {
      isShown: () => section.settings.generateMode === 'editUV',
    }),
  };
}

/** The buttons that work on the islands of an open layout. */
function createIslandButtons({ section, controls }: RowSources) {
  // Passed on as a bare function here and in other rows, so isEditable must work without being
  // called on the section.
  const isShown = section.isEditable;
  // Goes to the gate with the buttons for picking parts, splitting them and picking a rotation.
  // The other three call the service directly and do without it.
  const isRecordedLater = true;
  return {
    selectParts: controls.createButton(
      'selectParts',
      'Select parts to split',
      'select parts to split',
      () => section.pickParts(),
      { isRecordedLater, isShown: () => isShown() && section.picking !== 'parts' },
    ),
    splitSelectedParts: controls.createButton(
      'splitSelectedParts',
      'Split selected parts',
      'split selected parts',
      () => section.splitParts(),
      { isRecordedLater, isShown: () => section.picking === 'parts' },
    ),
    autoRotate: controls.createButton(
      'autoRotate',
      'Auto Rotate',
      'select edge to rotate',
      () => section.pickRotation(),
      { isRecordedLater, isShown },
    ),
    moveToTextureCenter: controls.createButton(
      'moveToTextureCenter',
      'Move To Texture Center',
      'move visible profiles to texture center',
      () => service().moveToTextureCenter(),
      { isShown },
    ),
    fitToTexture: controls.createButton(
      'fitToTexture',
      'Fit To Texture',
      'scale visible profiles to make it fit to texture',
      () => service().simplePacking(),
      { isShown },
    ),
    packUV: controls.createButton(
      'packUV',
      'Pack UV',
      'pack UV',
      () => service().packUV(section.settings.uvPackingMargin),
      { isShown },
    ),
  };
}

/** For the picture and the outlines of an open layout; they change nothing that a stroke keeps. */
function createLayoutButtons(section: UnwrapSection) {
  // Made without the gate, so pressing one calls the section directly and registers no action. It
  // is shown while a layout is active, which is asked of the service and not through isEditable.
  const create = (name: string, commit: Handler) =>
    createRow({ kind: 'button', name, read: () => ({ isShown: service().isActive() }), commit }, `uv/${name}`);
  return {
    copyProfile: create('copyProfile', () => section.copyProfile()),
    saveTextureImage: create('saveTextureImage', () => section.saveTextureImage()),
  };
}

/**
 * The names are the keys of the record and not the ids of the buttons: the row with the id
 * 'mappingPreview' is reached as createProfileFromUV, and 'unwrap' as unwrapUV. Renaming a key
 * therefore renames a handler.
 */
const handlersOf = (rows: Record<string, Row>): Record<string, Handler> =>
  Object.fromEntries(Object.entries(rows).map(([name, { commit }]) => [name, commit]));

/** The rows by their places on the page, and what else may press them. */
export function createUnwrapRows(section: UnwrapSection, gate: MaterialGate, options: PanelOptions) {
  // One set of controls for all groups, so the rows made through it register with the same gate.
  const sources = { section, gate, options, controls: new UnwrapControls(gate) };
  // Each group is built exactly once, because building registers its controls and buttons with the
  // gate; the lists below only refer to the finished rows.
  const modes = createModeRows(sources);
  const values = createValueRows(sources);
  const toggles = createOptionRows(sources);
  const opening = createOpeningButtons(sources);
  const islands = createIslandButtons(sources);
  const layout = createLayoutButtons(section);
  return {
    places: {
      modes: [modes.generate],
      mapping: [opening.createProfileFromUV],
      unwrapping: [modes.unwrapping, values.padding, values.loopFinding],
      seamButtons: [opening.addSeams, opening.finalizeSeamsAdding, opening.removeSeams],
      opening: [toggles.applyToAll, opening.generateUV, opening.unwrapUV, opening.editUV],
      islands: [modes.gizmos, modes.transformation, toggles.islandList, toggles.colorProfiles, values.packingMargin],
      islandButtons: [
        islands.packUV,
        islands.fitToTexture,
        islands.moveToTextureCenter,
        islands.autoRotate,
        islands.selectParts,
        islands.splitSelectedParts,
      ],
      layoutButtons: Object.values(layout),
    },
    handlers: {
      ...handlersOf({ ...opening, ...islands, ...layout }),
      changeUVGenerateMode: modes.generate.commit,
      changeUVUnwrappingMode: modes.unwrapping.commit,
      changeVisibleGizmos: modes.gizmos.commit,
      activeTransformationChanged: modes.transformation.commit,
      colorProfilesChanged: toggles.colorProfiles.commit,
      applyToAllMaterialsChanged: toggles.applyToAll.commit,
      uvPaddingFinalized: values.padding.commit,
      uvPackingMarginFinalized: values.packingMargin.commit,
      loopFindingChanged: values.loopFinding.commit,
      visibleProfilesChanged: toggles.islandList.commit,
    },
  };
}
