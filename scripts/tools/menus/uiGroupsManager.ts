import { Services } from '../../core/services';

type GroupState = 'enabled' | 'disabled' | 'highlighted' | 'hidden';
type GroupListener = (state: GroupState) => void;
type GivenState = GroupState | boolean;

const ALL_STATES: readonly GroupState[] = ['enabled', 'disabled', 'highlighted', 'hidden'];

const GroupStates = {
  Enabled: 'enabled',
  Disabled: 'disabled',
  Highlighted: 'highlighted',
  Hidden: 'hidden',
  All: ALL_STATES,
  /** Reads a state from a configuration. */
  parse(value: unknown, defaultState?: GroupState): GroupState {
    if (value === undefined || value === null || value === '' || value === 'default') {
      if (!defaultState) throw new Error('Default mode is not specified, but value is blank or default');
      return defaultState;
    }
    if (typeof value === 'boolean') return value ? 'enabled' : 'disabled';
    const state = ALL_STATES.find((known) => known === value);
    if (!state) throw new Error(`Invalid group state value: ${value}`);
    return state;
  },
} as const;

const GROUP_CLASSES: Readonly<Record<GroupState, string>> = {
  enabled: 'enabled',
  disabled: 'disabled',
  hidden: 'hide',
  highlighted: 'highlight',
};

/** Parts of the workspace that change together while a tool holds unsaved changes. */
export class UIGroup {
  readonly id: string;
  normalState: GroupState;
  complexTransformActiveState: GroupState;
  complexTransformPausedState: GroupState;
  state: GroupState;
  readonly #listeners: GroupListener[] = [];

  constructor(id = '', normal?: GroupState, active: GroupState = 'disabled', paused: GroupState = 'enabled') {
    this.id = id;
    this.normalState = normal ?? 'enabled';
    this.complexTransformActiveState = active;
    this.complexTransformPausedState = paused;
    this.state = this.normalState;
  }

  forNormalMode(state: GroupState = 'enabled'): this {
    this.normalState = state;
    return this;
  }

  forActiveComplexTransform(state: GroupState = 'disabled'): this {
    this.complexTransformActiveState = state;
    return this;
  }

  forPausedComplexTransform(state: GroupState = 'enabled'): this {
    this.complexTransformPausedState = state;
    return this;
  }

  addElementListener(listener: GroupListener): () => void {
    this.#listeners.push(listener);
    return () => this.removeElementListener(listener);
  }

  removeElementListener(listener: GroupListener): void {
    const index = this.#listeners.indexOf(listener);
    if (index >= 0) this.#listeners.splice(index, 1);
  }

  toNormalState = (): void => this.updateState(this.normalState);
  complexTransformActivated = (): void => this.updateState(this.complexTransformActiveState);
  complexTransformPaused = (): void => this.updateState(this.complexTransformPausedState);

  updateState(given: GivenState): void {
    const state = typeof given === 'boolean' ? GroupStates.parse(given) : given;
    if (state === this.state) return;
    this.state = state;
    for (const element of elementsWith('markup-group', this.id)) {
      element.classList.remove(...Object.values(GROUP_CLASSES));
      element.classList.add(GROUP_CLASSES[state]);
      element.toggleAttribute('disabled', state === 'disabled');
    }
    this.notifySubscribers();
  }

  updateMarkupElementsDirectly(state: GroupState): void {
    if (!ALL_STATES.includes(state)) return;
    for (const element of elementsWith('ui-group', this.id, '.ui-element')) {
      element.classList.toggle('disabled', state === 'disabled');
      element.classList.toggle('highlight', state === 'highlighted');
      element.classList.toggle('activeIcon', state === 'highlighted');
      if (state === 'disabled') element.setAttribute('disabled', 'disabled');
      else element.removeAttribute('disabled');
      element.style.display = state === 'hidden' ? 'none' : '';
    }
  }

  notifySubscribers(): void {
    this.updateMarkupElementsDirectly(this.state);
    for (const listener of [...this.#listeners]) {
      try {
        listener(this.state);
      } catch (error) {
        globalThis.reportAppError('Error on calling state change callback', error);
      }
    }
  }
}

function elementsWith(attribute: string, id: string, kind = ''): Iterable<HTMLElement> {
  return document.querySelectorAll<HTMLElement>(`${kind}[${attribute}="${CSS.escape(id)}"]`);
}

const PREDEFINED_GROUPS: readonly [id: string, normal: GroupState, active: GroupState, paused: GroupState][] = [
  ['transformations', 'enabled', 'disabled', 'enabled'],
  ['picking', 'enabled', 'disabled', 'enabled'],
  ['camera', 'enabled', 'disabled', 'enabled'],
  ['ruler', 'enabled', 'disabled', 'enabled'],
  ['cancelComplexTransform', 'hidden', 'enabled', 'enabled'],
  ['pauseComplexTransform', 'hidden', 'enabled', 'highlighted'],
  ['saveComplexTransform', 'hidden', 'enabled', 'enabled'],
  ['complexTransformBar', 'hidden', 'enabled', 'enabled'],
];

/** Switches the groups of workspace controls between normal work and work inside a tool. */
export interface UIGroupsManager {
  readonly UIGroup: typeof UIGroup;
  readonly GroupStates: typeof GroupStates;
  createUIGroup(id: string, normal?: GroupState, active?: GroupState, paused?: GroupState): void;
  getUIGroup(id: string): UIGroup;
  getGroupState(id: string): GroupState;
  tryGetGroupState<Fallback>(id: string, fallback: Fallback): GroupState | Fallback;
  toNormalState(): void;
  complexTransformActivated(): void;
  complexTransformPaused(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    uiGroupsManager: UIGroupsManager;
  }
}

Services.addFactory('uiGroupsManager', () => {
  const groups = new Map<string, UIGroup>();
  for (const [id, normal, active, paused] of PREDEFINED_GROUPS) {
    const group = new UIGroup(id);
    groups.set(id, group.forNormalMode(normal).forActiveComplexTransform(active).forPausedComplexTransform(paused));
  }
  const switchAll = (change: (group: UIGroup) => void) => {
    for (const group of groups.values()) change(group);
  };
  return {
    UIGroup,
    GroupStates,
    createUIGroup(id, normal, active, paused) {
      if (groups.has(id)) throw new Error(`UI group already exists: ${id}`);
      groups.set(id, new UIGroup(id, normal, active, paused));
    },
    getUIGroup(id) {
      const group = groups.get(id);
      if (!group) throw new Error(`Unknown UI group: ${id}`);
      return group;
    },
    getGroupState(id) {
      const group = groups.get(id);
      if (!group) throw new Error('Unknown elements group');
      return group.state;
    },
    tryGetGroupState: (id, fallback) => groups.get(id)?.state ?? fallback,
    toNormalState: () => switchAll((group) => group.toNormalState()),
    complexTransformActivated: () => switchAll((group) => group.complexTransformActivated()),
    complexTransformPaused: () => switchAll((group) => group.complexTransformPaused()),
  };
});
