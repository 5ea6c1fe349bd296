import { isSameData } from '../../../kernel/base/isSameData';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { findDrawingOf, storeDrawingOf } from '../../scene/objects/storedDrawings';
import type { ToolImplementation } from '../../tools/toolImplementation';
import type { Canvas } from './projectionsService_canvas';
import { asRecord } from './records';
import { addSheetChanges } from './sheetChanges';
import { createSheetPanel } from './sheetPanel';

/** Lays out the selected objects as a technical drawing, on a sheet that covers the view. */
interface ProjectionsService extends ToolImplementation {
  getCanvas(): Canvas | undefined;
}

declare module '../../core/services' {
  interface ServiceMap {
    projectionsService: ProjectionsService;
  }
}

/** Milliseconds without a change, after which the drawing is stored. */
const STORING_PAUSE = 300;

/** The view below must not take them for its own. */
const KEPT_EVENTS = ['pointerdown', 'mousedown', 'touchstart', 'click', 'dblclick', 'contextmenu', 'wheel'];

interface OpenSheet {
  canvas: Canvas;
  isUntouched(): boolean;
  /** Stores the drawing and takes the sheet away. */
  close(): void;
}

function addPart(parent: Element | null, className: string): HTMLDivElement {
  const part = Object.assign(document.createElement('div'), { className });
  parent?.append(part);
  return part;
}

function openSheet(): OpenSheet {
  const { rendererService, threejsService, projectionsService_canvas, viewportService } = Services;
  const overlay = addPart(rendererService.canvas.parentElement, 'drawing-sheet');
  const scrolling = addPart(overlay, 'drawing-sheet-scroll');
  const inner = addPart(scrolling, 'drawing-sheet-inner');
  const canvas = new projectionsService_canvas.Canvas(addPart(inner, 'drawing-sheet-paper'), inner, scrolling);
  const objects = [...threejsService.getSelectedObjects()];
  const before = findDrawingOf(objects)?.data;
  canvas._fromJSON(objects, before);
  const start = canvas._toJSON();
  let shown = start;
  /** What is stored as long as no other window changes the sheet. */
  let own = before;
  let isShared = false;
  const addToOthers = (stored: unknown, drawing: object) => {
    if (!isShared) warn('projections/changedElsewhere');
    isShared = true;
    return addSheetChanges(asRecord(stored), asRecord(shown), asRecord(drawing));
  };
  const store = () => {
    const drawing = canvas._toJSON();
    if (isSameData(drawing, shown)) return true;
    const stored = findDrawingOf(objects)?.data;
    const isChangedElsewhere = stored && !isSameData(stored, own);
    /** An empty sheet that was only looked at is no drawing, which other tools would ask about. */
    const isEmpty = !before && isSameData(drawing, start);
    const changed = isChangedElsewhere ? addToOthers(stored, drawing) : drawing;
    if (!storeDrawingOf(objects, isEmpty && !isChangedElsewhere ? null : changed)) return false;
    shown = own = drawing;
    return true;
  };
  let storing: ReturnType<typeof setTimeout> | undefined;
  canvas.onUpdate = () => {
    clearTimeout(storing);
    storing = setTimeout(store, STORING_PAUSE);
  };
  const listeners = new AbortController();
  const { signal } = listeners;
  for (const name of KEPT_EVENTS) overlay.addEventListener(name, (event) => event.stopPropagation(), { passive: true });
  window.addEventListener('pagehide', store, { signal });
  document.addEventListener('visibilitychange', store, { signal });
  viewportService.stopAnimation();
  return {
    canvas,
    isUntouched: () => isSameData(canvas._toJSON(), start),
    close() {
      listeners.abort();
      clearTimeout(storing);
      if (!store()) warn('projections/notKept');
      canvas.destroy();
      overlay.remove();
      viewportService.restartAnimation();
    },
  };
}

Services.addFactory('projectionsService', (): ProjectionsService => {
  let sheet: OpenSheet | undefined;
  const storeDrawing = () => {
    sheet?.close();
    sheet = undefined;
  };
  return {
    getCanvas: () => sheet?.canvas,
    async activate() {
      sheet ??= openSheet();
    },
    createUIModel(tool) {
      if (!sheet) throw new Error('The panel of a drawing sheet was asked for before the sheet.');
      return createSheetPanel(sheet.canvas, tool);
    },
    async saveChanges(tool, done) {
      storeDrawing();
      tool.invokeCallback(done);
    },
    pendingWork: () => (sheet?.isUntouched() ? 'nothing' : 'changed'),
    cancelChanges: async () => storeDrawing(),
    // The sheet hears the key itself.
    handleDeleteCommand: () => true,
  };
});
