import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { dismissQuietly } from '../../ui/dialogs/customDialog';
import { letDragsPass } from '../../ui/letDragsPass';

export const RECORD_PANEL = 'tutorialToolPanel';
export const PLAY_PANEL = 'tutorialPlayToolPanel';

const TEMPLATES = '~currentDeployment/modules/tutorials/templates';
const LEAST_HEIGHT = 40;
/** Of the window, above the panel. */
const LEAST_ROOM = 200;

export const inform = (key: string): void => Services.notificationsManager.info(text(key));
export const confirm = (key: string): Promise<boolean> => Services.dialogsHelper.confirmAction({ message: text(key) });

/** What stands at the bottom of the view stays in sight above the panel. */
function liftOverlays(height?: number): void {
  const places = { xyzicon: [0, '-5px'], measurementsLabels: [5, '1%'] } as const;
  for (const [id, [gap, usual]] of Object.entries(places)) {
    document.getElementById(id)?.style.setProperty('bottom', height === undefined ? usual : `${height + gap}px`);
  }
  document.body.style.setProperty('--tutorial-panel-top', `${height ?? 0}px`);
}

function setHeight(panel: HTMLElement, wanted = panel.offsetHeight): void {
  const height = Math.min(Math.max(wanted, LEAST_HEIGHT), window.innerHeight - LEAST_ROOM);
  // Until it is dragged, its styles fit it to the window.
  if (height !== panel.offsetHeight) panel.style.height = `${height}px`;
  liftOverlays(height);
}

export const isPanelOpen = (id: string): boolean => document.getElementById(id)?.hidden === false;

export function setPanelOpen(id: string, isOpen: boolean): void {
  const panel = document.getElementById(id);
  if (!panel || isPanelOpen(id) === isOpen) return;
  panel.hidden = !isOpen;
  if (isOpen) setHeight(panel);
  else liftOverlays();
}

/** The strip holds the pointer until it is let go: neither the view nor the tool in use sees anything of the drag. */
export function startDragging({ currentTarget: strip, clientY: startY, pointerId }: PointerEvent): void {
  const panel = strip instanceof HTMLElement && strip.closest<HTMLElement>('.tutorial-panel');
  if (!panel) return;
  const startHeight = panel.offsetHeight;
  const resize = ({ clientY }: PointerEvent) => setHeight(panel, startHeight + startY - clientY);
  strip.setPointerCapture(pointerId);
  strip.addEventListener('pointermove', resize);
  strip.addEventListener('lostpointercapture', () => strip.removeEventListener('pointermove', resize), { once: true });
}

/** Fills the panel from its template, and keeps it within the window. */
export function attachPanel(panel: HTMLElement, template: string, model: object, subscriber: string): void {
  const { eventManagerService, rendererService, templatesManager } = Services;
  letDragsPass(panel, rendererService.rendererContainer);
  eventManagerService.Viewport.DimensionsChanged.subscribe(subscriber, () => {
    if (!panel.hidden) setHeight(panel);
  });
  templatesManager.render(panel, `${TEMPLATES}/${template}`, model).catch(globalThis.reportAppError);
}

/** The model gets `closePopup`, which is also what is answered. */
export function openDialog(modalId: string, template: string, model: object): () => void {
  const closePopup = (): void => dismissQuietly(modal, false);
  const modal = Services.dialogsHelper.openCustomDialog({
    modalId,
    backdrop: false,
    keyboard: false,
    keys: { esc: () => closePopup() },
    templateUrl: `${TEMPLATES}/${template}`,
    model: Object.assign(model, { closePopup }),
  });
  return closePopup;
}

/** The field is emptied, so that the same file can be chosen again. */
export async function readChosenFile({ currentTarget: field }: Event): Promise<string | undefined> {
  if (!(field instanceof HTMLInputElement)) return undefined;
  const file = field.files?.[0];
  field.value = '';
  return file?.text();
}
