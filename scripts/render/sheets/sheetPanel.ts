import { toPlainNumber } from '../../../shared/typedNumbers';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { Tool } from '../../tools/tool';
import { leaveField } from '../../ui/leaveField';
import { BaseView, type ScaledObject } from './baseView';
import { DetailView1, DetailView2 } from './detailViews';
import { DimensionView } from './dimensionViews';
import { VIEW_DIRECTIONS, type ViewDirection } from './projectionImage';
import type { Canvas } from './projectionsService_canvas';
import type { SheetObject, SheetObjectType } from './sheetObject';
import { exportSheet } from './sheetPdf';
import {
  findSheetSize,
  isFontSize,
  isSheetSide,
  readRatio,
  readValue,
  SHEET_SIZES,
  sheetSizeOf,
  stepByTenths,
  stepRatio,
} from './sheetValues';
import { TextView } from './textView';
import { TITLE_FIELDS, type TitleField } from './titleBlock';

/** The flag that shows the fields of each kind; their names begin with it. */
const FLAGS: Record<SheetObjectType, string> = {
  BaseView: 'baseView',
  DimView: 'dimView',
  RadiusView: 'radiusView',
  AngleView: 'angleView',
  DetailView1: 'detailView',
  DetailView2: 'detailView',
  SectionView1: 'sectionView',
  SectionView2: 'sectionView',
  TextView: 'textView',
};

/** Browsers draw nothing on a canvas that is much larger. */
const LARGEST_ZOOM = 8;

type Fields = Record<string, unknown>;

const styleFor = (isAccepted: boolean) => (isAccepted ? '' : 'color: red');
const typedInto = ({ target }: Event) =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target.value : '';
const listOptions = (values: readonly string[]) =>
  values.map((value) => ({ value, label: text(`projections/options/${value}`) }));

function findScaled(object: SheetObject | undefined): ScaledObject | undefined {
  if (object instanceof DetailView2) return object.detail1;
  return object instanceof BaseView || object instanceof DetailView1 ? object : undefined;
}

function addRatioFields(model: Fields, canvas: Canvas, flag: string): void {
  const apply = (typed: string) => {
    const ratio = toPlainNumber(typed);
    const isAccepted = readRatio(ratio) !== undefined;
    model[`${flag}_scaleRatio`] = ratio;
    model[`${flag}_scaleRatioStyle`] = styleFor(isAccepted);
    if (isAccepted) findScaled(canvas.selected)?.setViewScaleRatio(ratio);
  };
  const step = (tenths: number) => apply(stepRatio(findScaled(canvas.selected)?.getViewScaleRatio() ?? '1:1', tenths));
  model[`${flag}_parseScale`] = () => apply(String(model[`${flag}_scaleRatio`]));
  model[`${flag}_scaleUp`] = () => step(1);
  model[`${flag}_scaleDown`] = () => step(-1);
}

function addValueField(model: Fields, canvas: Canvas, flag: string): void {
  model[`${flag}_valueChanged`] = () => {
    const value = readValue(String(model[`${flag}_value`]));
    model[`${flag}_valueStyle`] = styleFor(value !== undefined);
    if (value && canvas.selected instanceof DimensionView) canvas.selected.setValue(value);
  };
}

function addTextFields(model: Fields, canvas: Canvas): void {
  const selected = () => (canvas.selected instanceof TextView ? canvas.selected : undefined);
  const applySize = (size: number) => {
    model['textView_textStyle'] = styleFor(isFontSize(size));
    if (!isFontSize(size)) return;
    selected()?._setFontSize(size);
    model['textView_fontSize'] = size;
  };
  const step = (by: number) => applySize(Math.min(100, Math.max(1, (selected()?._getFontSize() ?? 0) + by)));
  model['textView_textUpdated'] = (event: Event) => void (typedInto(event) && selected()?.setText(typedInto(event)));
  model['textView_parseFontSize'] = () => applySize(Number.parseInt(String(model['textView_fontSize']), 10));
  model['textView_fontSizeUp'] = () => step(1);
  model['textView_fontSizeDown'] = () => step(-1);
}

function addLookFields(model: Fields, canvas: Canvas): void {
  const selected = () => (canvas.selected instanceof BaseView ? canvas.selected : undefined);
  model['baseView_brightnessChanged'] = () => selected()?.setBrightness(Number(model['baseView_brightness']));
  model['baseView_outlinedChanged'] = () => selected()?.setOutlined(model['baseView_outlined'] === true);
}

function showFields(model: Fields, object: SheetObject): void {
  const flag = FLAGS[object.type];
  const show = (values: Fields) => {
    for (const [name, value] of Object.entries(values)) model[`${flag}_${name}`] = value;
  };
  const scaled = findScaled(object);
  if (scaled) show({ scaleRatio: scaled.getViewScaleRatio(), scaleRatioStyle: '' });
  if (object instanceof BaseView) show({ brightness: object.getBrightness(), outlined: object.getOutlined() });
  if (object instanceof TextView) show({ text: object.text(), fontSize: object._getFontSize(), textStyle: '' });
  if (object instanceof DimensionView) {
    let shown: number | undefined;
    // A drawing that leaves the value alone must not overwrite what is being typed.
    object._ui = () => {
      if (shown === object.getValue()) return;
      shown = object.getValue();
      show({ value: String(Number(shown.toFixed(2))), valueStyle: '' });
    };
    object._ui();
  }
  model[flag] = true;
}

function followSelection(model: Fields, canvas: Canvas): void {
  const showState = () =>
    Object.assign(model, { hasSelection: !!canvas.selected, isEmpty: canvas.objects.length === 0 });
  canvas.onSelected = (object) => {
    if (object) showFields(model, object);
    showState();
  };
  canvas.onDeselect = (object) => {
    // What is typed and not yet entered belongs to the object that was selected.
    leaveField();
    model[FLAGS[object.type]] = false;
    if (object instanceof DimensionView) object._ui = undefined;
  };
  showState();
}

function createTitleOperations(canvas: Canvas) {
  const block = canvas.getTitleBlock();
  const update = (field: TitleField) => (event: Event) =>
    block.setData({ ...block.getData(), [field]: typedInto(event) });
  const nameOf = (field: string) => `updateTitleBlock${field[0].toUpperCase()}${field.slice(1)}`;
  const titleBlock = { ...block.getData() };
  const operations = Object.fromEntries(TITLE_FIELDS.map((field) => [nameOf(field), update(field)]));
  const titleRows = TITLE_FIELDS.map((field) => ({
    field,
    label: text(`projections/titleBlock/${field}`),
    value: titleBlock[field],
    update: operations[nameOf(field)],
  }));
  return { titleBlock, titleRows, ...operations };
}

export function createSheetPanel(canvas: Canvas, tool: Tool): object {
  const { complexTransform } = Services.toolsAPI;
  const size = canvas.getMMSize();
  const { name, orientation } = sheetSizeOf(size);
  const zoomBy = (tenths: number) => {
    canvas.setZoom(Math.min(LARGEST_ZOOM, stepByTenths(canvas.getZoom(), tenths)));
    model.sheetZoom = canvas.getZoom();
  };
  const model = {
    uiState: 'objects',
    uiStateOptions: listOptions(['objects', 'sheet', 'titleBlock', 'export']),
    changeUIState: () => {},
    baseView_view: 'front' as ViewDirection,
    baseView_viewOptions: listOptions(VIEW_DIRECTIONS),
    addBaseView: () => canvas.addBaseView(model.baseView_view),
    dimView_view: 'linear',
    dimView_viewOptions: listOptions(['linear', 'angle', 'radius']),
    addDimView() {
      if (model.dimView_view === 'linear') canvas.addDimView();
      else if (model.dimView_view === 'angle') canvas.addAngleView();
      else canvas.addRadiusView();
    },
    baseView2_view: 'detail',
    baseView2_viewOptions: listOptions(['detail', 'section', 'text']),
    addBaseView2() {
      if (model.baseView2_view === 'detail') canvas.addDetailView();
      else if (model.baseView2_view === 'section') canvas.addSectionView();
      else canvas.addTextView();
    },
    deleteSelected: () => canvas.deleteSelected(),

    sheetSize: name,
    sheetSizeOptions: [
      ...Object.keys(SHEET_SIZES).map((value) => ({ value, label: value })),
      ...listOptions(['custom']),
    ],
    sheetOrientation: orientation,
    sheetOrientationOptions: listOptions(['portrait', 'landscape']),
    sheetWidth: size.width,
    sheetHeight: size.height,
    sheetMMSizeStyle: '',
    sheetSizeChanged() {
      const chosen = findSheetSize(model.sheetSize, model.sheetOrientation);
      if (!chosen) return;
      Object.assign(model, { sheetWidth: chosen.width, sheetHeight: chosen.height });
      model.sheetMMSizeChanged();
    },
    sheetMMSizeChanged() {
      const isAccepted = isSheetSide(model.sheetWidth) && isSheetSide(model.sheetHeight);
      model.sheetMMSizeStyle = styleFor(isAccepted);
      if (isAccepted) canvas.setMMSize(model.sheetWidth, model.sheetHeight);
    },
    sheetZoom: canvas.getZoom(),
    sheetZoomUp: () => zoomBy(1),
    sheetZoomDown: () => zoomBy(-1),

    ...createTitleOperations(canvas),
    export: () => exportSheet(canvas),
    submitForm: (event: Event) => event.preventDefault(),
    finalizeCallback: () => complexTransform.trySaveChanges('toolUI').then(() => tool),
    closeCallback: () => complexTransform.tryCancelChanges('sidebar'),
  };
  for (const flag of ['baseView', 'detailView']) addRatioFields(model, canvas, flag);
  for (const flag of ['dimView', 'radiusView', 'angleView']) addValueField(model, canvas, flag);
  addTextFields(model, canvas);
  addLookFields(model, canvas);
  followSelection(model, canvas);
  return model;
}
