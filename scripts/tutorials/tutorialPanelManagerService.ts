/*
 * Registers a service that switches the two tutorial panels. It holds no state of its own: whether
 * a panel is open is asked of the panel frame each time. Every way of opening goes through one
 * helper, which shuts the other panel first, while closing touches just the named panel.
 */
import { Services } from '../core/services';
import { isPanelOpen, PLAY_PANEL, RECORD_PANEL, setPanelOpen } from './panels/panelFrame';

/** Shows the panel for recording or the one for playing, never both. */
interface TutorialPanelManagerService {
  isPlayEnabled(): boolean;
  isRecordEnabled(): boolean;
  toggleRecordPanel(): void;
  openRecordPanel(): void;
  closeRecordPanel(): void;
  isRecordPanelOpen(): boolean;
  togglePlayPanel(): void;
  openPlayPanel(): void;
  closePlayPanel(): void;
  isPlayPanelOpen(): boolean;
}

declare module '../core/services' {
  interface ServiceMap {
    tutorialPanelManagerService: TutorialPanelManagerService;
  }
}

/**
 * Any id but PLAY_PANEL counts as the record panel when the one to shut is chosen.
 */
function open(id: string): void {
  setPanelOpen(id === PLAY_PANEL ? RECORD_PANEL : PLAY_PANEL, false);
  setPanelOpen(id, true);
}

const toggle = (id: string) => (isPanelOpen(id) ? setPanelOpen(id, false) : open(id));

Services.addFactory('tutorialPanelManagerService', () => ({
  // The open and toggle methods do not consult this or isRecordEnabled, so a caller has to ask
  // beforehand.
  isPlayEnabled: () => !Services.tutorialRecordService.getTutorialRecordingStatus(),
  isRecordEnabled: () => !Services.tutorialModeService.isTutorialMode(),
  toggleRecordPanel: () => toggle(RECORD_PANEL),
  openRecordPanel: () => open(RECORD_PANEL),
  closeRecordPanel: () => setPanelOpen(RECORD_PANEL, false),
  isRecordPanelOpen: () => isPanelOpen(RECORD_PANEL),
  togglePlayPanel: () => toggle(PLAY_PANEL),
  openPlayPanel: () => open(PLAY_PANEL),
  closePlayPanel: () => setPanelOpen(PLAY_PANEL, false),
  isPlayPanelOpen: () => isPanelOpen(PLAY_PANEL),
}));
