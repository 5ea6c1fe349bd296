import { Services } from '../../core/services';
import { playing } from './playing';

const LIT = 'asked-by-tutorial';
const SHARED_PANELS = ['Transformation', 'Align', 'Snap'];
const STANDING_PANELS = ['3D Sketch', 'Measurements'];

let observer: MutationObserver | undefined;

/** The side panel of the tools that closes under this title. */
export function findToolPanel(title: string) {
  const { toolsAPI } = Services;
  if (STANDING_PANELS.includes(title)) return toolsAPI.getDynamicSidebarClient();
  return SHARED_PANELS.includes(title) ? toolsAPI.getSidebarClient() : undefined;
}

function markPanelButtons(): void {
  const { getSidebarClient, getDynamicSidebarClient } = Services.toolsAPI;
  const closing = findToolPanel(playing.dataOf('panelClose')?.panelTitle ?? '');
  const finalizing = playing.dataOf('toolFinalization') && getSidebarClient();
  for (const panel of [getSidebarClient(), getDynamicSidebarClient()]) {
    panel?.highlightLeftPanelTitle(panel === finalizing, panel === closing);
  }
}

function isAsked({ dataset: { buttonId, setting } }: HTMLElement): boolean {
  if (buttonId !== undefined) return Services.tutorialModeService.isButtonPressAvailable(buttonId);
  // The x of a transformation is no setting of any panel's.
  return !playing.dataOf('transformation') && playing.expected.parameters?.[setting ?? '']?.validated === false;
}

function light(control: HTMLElement): void {
  control.classList.add(LIT);
  control.closest('details')?.setAttribute('open', '');
  control.scrollIntoView({ block: 'nearest' });
}

/** Lights the tick or cross of a tool's panel, and every control whose `data-button-id` or `data-setting` is asked for. */
export function markControls(): void {
  markPanelButtons();
  for (const control of document.querySelectorAll<HTMLElement>('[data-button-id], [data-setting]')) {
    if (!isAsked(control)) control.classList.remove(LIT);
    else if (!control.classList.contains(LIT)) light(control);
  }
}

/** Panels, pickers and dialogs open after their step has begun. */
export function followControls(isOn: boolean): void {
  observer?.disconnect();
  observer = isOn ? new MutationObserver(markControls) : undefined;
  observer?.observe(document.body, {
    childList: true,
    subtree: true,
    attributeFilter: ['data-button-id', 'data-setting'],
  });
}
