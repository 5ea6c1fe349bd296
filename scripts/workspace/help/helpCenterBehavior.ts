import { isRecord } from '../../../kernel/base/isRecord';
import { readText } from '../../../kernel/base/readText';
import { openSite } from '../../core/desktop';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { askHelpService } from './helpRequests';

interface HelpCategory {
  id: string;
  urlName: string;
  /** Markup. */
  title: string;
  iconClass: string;
  isSelected: boolean;
}

interface HelpQuestion {
  /** Markup, as is the description. */
  title: string;
  description: string;
  isOpen: boolean;
}

const SUBSCRIBER = 'behaviors/helpCenterBehavior';
const TEMPLATE = 'help-center.html';
const PICTURE_TEMPLATE = 'help-center-modal.html';
const PANEL = 'helpCenter';
const MOST_QUESTIONS = 100;
/** The panel is gone before the tour looks at the page. */
const TIME_TO_CLOSE = 500;

const readList = (value: unknown): Record<string, unknown>[] => (Array.isArray(value) ? value.filter(isRecord) : []);

function readCategory({ id, urlName, title }: Record<string, unknown>): HelpCategory {
  const iconClass = `crv-icon-faq-category-${readText(urlName)}`;
  return { id: String(id), urlName: readText(urlName), title: readText(title), iconClass, isSelected: false };
}

const readQuestions = (list: unknown): HelpQuestion[] =>
  readList(list).map(({ title, description }) => ({
    title: readText(title),
    description: readText(description),
    isOpen: false,
  }));

/** The header's own button opens and closes the panel. */
const toggleHelpCenter = (): void => document.getElementById('helpCenterToggleButton')?.click();

function openHelpTour(): void {
  const { toolsAPI, eventManagerService } = Services;
  if (toolsAPI.complexTransform.chosen()) warn('messages/helpTourBlockedByTool');
  else if (isTutorialAtWork()) warn('messages/helpTourBlockedByTutorial');
  else {
    toggleHelpCenter();
    setTimeout(() => eventManagerService.openHelpTour(true), TIME_TO_CLOSE);
  }
}

function showPicture({ src }: HTMLImageElement): void {
  Services.dialogsHelper.openCustomDialog({
    modalId: 'help-center-modal',
    templateUrl: PICTURE_TEMPLATE,
    backdrop: false,
    keyboard: false,
    size: 'lg',
    model: { src },
  });
}

/** A link of an answer must not take the editor's own window away. */
function openLink(link: HTMLAnchorElement): void {
  if (globalThis.desktopBridge) void globalThis.desktopBridge.openExternal(link.getAttribute('href') ?? '');
  else globalThis.open(link.href, '_blank', 'noopener');
}

function followAnswers(event: Event): void {
  const { target } = event;
  if (target instanceof HTMLImageElement) {
    event.preventDefault();
    showPicture(target);
    return;
  }
  const link = target instanceof Element ? target.closest('a[href]') : null;
  if (!(link instanceof HTMLAnchorElement)) return;
  event.preventDefault();
  openLink(link);
}

function createModel(panel: Element) {
  const tutorialLink = Services.referencesManager.resolvePrefixedUrl('~website/tutorials');
  const show = (questions: HelpQuestion[], selectedCategory?: HelpCategory) => {
    for (const category of model.categories) category.isSelected = category === selectedCategory;
    Object.assign(model, { questions, selectedCategory, isNothingFound: questions.length === 0, hasAsked: true });
    // All the categories stand above. What was found shows at the end of this turn.
    queueMicrotask(() => panel.querySelector('.help-results')?.scrollIntoView());
  };
  const model = {
    searchText: '',
    categories: [] as HelpCategory[],
    questions: [] as HelpQuestion[],
    selectedCategory: undefined as HelpCategory | undefined,
    isNothingFound: false,
    hasAsked: false,
    tutorialLink,
    toggleHelpCenter,
    openHelpTour,
    openHotkeyHelpPopup: () => Services.hotkeyHelpManager.openHotkeyHelpPopup(),
    tutorialLinkOnClick: () => openSite(tutorialLink),
    openReportIssue: () => void Services.helpMenuService.openReportIssue(),

    keyPressSearch(event: KeyboardEvent) {
      if (Services.hotKeysService.getKeyEventName(event) === 'return') void model.searchTerm();
    },
    async searchTerm() {
      const answer = await askHelpService('faq-search', { keywords: model.searchText, pageSize: MOST_QUESTIONS });
      if (isRecord(answer)) show(readQuestions(answer.results));
    },
    async openCategory(_event: Event, { category }: { category: HelpCategory }) {
      const request = { categoryId: category.id, pageSize: MOST_QUESTIONS };
      const answer = await askHelpService('get-faq-question-by-category-id', request);
      if (isRecord(answer)) show(readQuestions(answer.questions), category);
    },
    openQuestion(_event: Event, { question }: { question: HelpQuestion }) {
      question.isOpen = !question.isOpen;
    },
    /** Until they have come once. */
    async loadCategories() {
      if (model.categories.length > 0) return;
      const answer = await askHelpService('get-faq-categories', {}, Services.authClient);
      if (answer) model.categories = readList(answer).map(readCategory);
    },
  };
  return model;
}

/** Shows itself to a new user, once. */
function greetNewcomer(): void {
  const { corvanePluginService } = Services;
  if (Object.keys(corvanePluginService.getPanelSettings(PANEL)).length > 0) return;
  corvanePluginService.setPanelSettings(PANEL, { seenHelpCenter: true });
  toggleHelpCenter();
}

/** The panel that drops from the header: ways to learn the editor, and answers to common questions. */
Services.behaviorsManager.registerBehavior('helpCenterBehavior', {
  dependencies: ['templatesManager', 'eventManagerService'],
  attach(panel, templates, events) {
    const model = createModel(panel);
    templates.render(panel, TEMPLATE, model).catch(globalThis.reportAppError);
    panel.addEventListener('click', followAnswers);
    events.View.LoadHelpCenter.subscribe(() => void model.loadCategories(), SUBSCRIBER);
    events.Central.Application.Loaded.subscribe(greetNewcomer, SUBSCRIBER);
  },
});
