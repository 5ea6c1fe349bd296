import { isClick } from '../../kernel/base/clicks';
import { Services } from '../core/services';
import { text, warn } from '../core/texts';
import type { LayerFilters, PointerLike } from '../scene/pointer/interactionService';
import type { MacrosModel } from '../tools/parameters/macrosManagerFactory';
import type { Tool } from '../tools/tool';
import type { ToolImplementation } from '../tools/toolImplementation';
import { isTutorialPlaying } from '../tools/tutorialGate';
import { omitHidden, readStack, type Segment, type Stack } from './generators/shapeStack';
import type { PrimitiveParameters } from './primitiveParameters';
import { describeTool, ShapeTool } from './primitivesCreationToolService';
import { MACRO_TOOL, makeEmptyMacro, packMacro, type ShapeMacro, unpackMacro } from './shapeMacro';
import type { ShapePanelModel } from './shapePanel';

/** Stacks segments into a shape. */
interface ShapeCreationService extends ToolImplementation {
  getSegments(): readonly Segment[];
  /** As the panel's button does. */
  invokeAddSegment(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    shapeCreationService: ShapeCreationService;
  }
}

interface StackModel {
  options: { value: string; label: string }[];
  chosen: string;
  /** The ring of the current segment is open. */
  isCut: boolean;
  isAddBlocked: boolean;
  isAddAsked: boolean;
}

type Panel = ShapePanelModel &
  MacrosModel<ShapeMacro> & { stack: StackModel; blockedByTutorialsFeatures: Record<string, boolean> };

const SUBSCRIBER = 'services/shapeCreationService';
/** A press that goes further turns the view. */
const LABELS = { extrusionHeight: 'Height', offset: 'Position Offset', bevelOffset: 'Bevel Segment' };

const orientationOf = () => Services.mainService.getOrientation();
const parametersOf = (tool: Tool) => (tool.getAllParameters() ?? {}) as PrimitiveParameters;
const confirm = (message: string) => Services.dialogsHelper.confirmAction({ message });
const say = (message: string) => Services.notificationsManager.info(message);
const isAddAsked = () => Services.tutorialModeService.isAddStepOrSegmentAvailable('shapeGenerator');

class StackTool extends ShapeTool implements ShapeCreationService {
  protected override readonly startsAfresh = true;
  #tool: Tool | undefined;

  getSegments = (): readonly Segment[] => (this.#tool ? readStack(parametersOf(this.#tool)).segments : []);

  invokeAddSegment = (): void => {
    if (this.#tool && this.model) this.#add(this.#tool);
  };

  handleDeleteCommand = (tool: Tool): boolean => {
    void this.#remove(tool);
    return true;
  };

  handleDeleteAllCommand = (tool: Tool): boolean => {
    void this.#clear(tool, 'Clear');
    return true;
  };

  protected override completeModel(tool: Tool, model: ShapePanelModel): void {
    this.#tool = tool;
    const stack = {
      options: [],
      chosen: '0',
      isCut: false,
      isAddBlocked: false,
      isAddAsked: false,
      choose: () => this.#select(tool, Number(this.#panel?.stack.chosen)),
      next: () => this.#step(tool, 1),
      previous: () => this.#step(tool, -1),
      moveUp: () => this.#move(tool, 1),
      moveDown: () => this.#move(tool, -1),
      insert: () => this.#insert(tool),
      add: () => this.#add(tool),
      remove: () => this.#remove(tool),
      clear: () => this.#clear(tool),
    };
    Object.assign(model, { stack, blockedByTutorialsFeatures: {} });
    const { Tutorial } = Services.eventManagerService;
    Tutorial.TutorialActiveStepChanged.subscribe(SUBSCRIBER, () => this.updateFields(tool));
    void Services.macrosManagerFactory.integrateMacrosManagerIntoUI(
      { dataScope: SUBSCRIBER, itemType: 'macro' },
      model,
      {
        makeEmptyMacro,
        packMacro: ({ name }: ShapeMacro) => this.#pack(tool, name),
        unpackMacro: ({ content }) => this.#load(tool, content),
      },
      {
        loadingMessageId: 'messages/macros/loadingList/shapeGenerator',
        blockLoadInTutorials: false,
        fileTool: MACRO_TOOL,
      },
    );
  }

  protected override updateFields(tool: Tool): void {
    super.updateFields(tool);
    const panel = this.#panel;
    if (!panel) return;
    const { stack, blockedByTutorialsFeatures: blocked } = panel;
    const { segments, current } = readStack(parametersOf(tool));
    stack.options = segments.map((_, at) => ({
      value: String(at),
      label: text('generators/stack/segment', { number: at + 1 }),
    }));
    stack.chosen = String(current);
    stack.isCut = Number(segments[current]['angle']) < 360;
    stack.isAddAsked = isTutorialPlaying() && isAddAsked();
    stack.isAddBlocked = isTutorialPlaying() && !stack.isAddAsked;
    for (const name of ['loadMacro', 'saveMacro', 'removeMacro']) blocked[name] = isTutorialPlaying();
  }

  protected override record(tool: Tool): void {
    const { tutorialRecordService: recorder, primitiveCreationService: creation } = Services;
    if (!recorder.getTutorialRecordingStatus()) return;
    // As a macro keeps them: with the place of the whole stack.
    const segments = this.#pack(tool, '').segments.map(omitHidden);
    const defaults = creation.getParameterDefault()[tool.id];
    recorder.recordShape(...describeTool(tool), segments, parametersOf(tool), defaults, LABELS);
  }

  protected override endPanel(): void {
    super.endPanel();
    Services.eventManagerService.Tutorial.TutorialActiveStepChanged.unsubscribe(SUBSCRIBER);
    this.#tool = undefined;
  }

  protected override takeClicks(tool: Tool): LayerFilters {
    let pressed: PointerLike | undefined;
    return {
      mousedown: (event) => {
        pressed = event;
      },
      mouseup: (event, context) => {
        context.markEventHandled();
        if (!pressed || isTutorialPlaying()) return;
        if (!isClick(event.clientX - pressed.clientX, event.clientY - pressed.clientY)) return;
        const part = Services.primitiveCreationService.findPart(event);
        if (part >= 0 && part !== readStack(parametersOf(tool)).current) this.#select(tool, part);
      },
    };
  }

  get #panel(): Panel | undefined {
    return this.model as Panel | undefined;
  }

  /** One stroke: the fields take the values of the segment that is current now. */
  #change(tool: Tool, { segments, current }: Stack, placement: object = {}): void {
    const values = { ...segments[current], segments: JSON.stringify(segments), current, ...placement };
    for (const [name, value] of Object.entries(values)) this.setQuietly(tool, name, value);
    this.updateFields(tool);
    void this.refresh(tool);
    this.rememberStroke(tool);
  }

  #select(tool: Tool, current: number): void {
    this.#change(tool, { ...readStack(parametersOf(tool)), current });
  }

  #step(tool: Tool, way: 1 | -1): void {
    const { segments, current } = readStack(parametersOf(tool));
    if (segments[current + way]) this.#select(tool, current + way);
    else if (way > 0) say(text('tools/helpers/shapeGenerator/lastSegmentAllreadySelected'));
    else say(text('tools/helpers/shapeGenerator/firstSegmentAllreadySelected'));
  }

  #move(tool: Tool, way: 1 | -1): void {
    const { segments, current } = readStack(parametersOf(tool));
    const moved = segments.toSpliced(current, 1).toSpliced(current + way, 0, segments[current]);
    if (segments[current + way]) this.#change(tool, { segments: moved, current: current + way });
    else if (way > 0) warn('tools/helpers/shapeGenerator/currentSegmentIsTopMostAlready');
    else warn('tools/helpers/shapeGenerator/currentSegmentIsLowestAlready');
  }

  /** The segments from the current one on move up. */
  #insert(tool: Tool): void {
    const { segments, current } = readStack(parametersOf(tool));
    this.#change(tool, { segments: segments.toSpliced(current, 0, segments[current]), current });
  }

  #add(tool: Tool): void {
    if (isTutorialPlaying() && !isAddAsked()) {
      warn('messages/tutorials/actionBlockedByTutorial', { action: 'Add segment' });
      return;
    }
    const { segments, current } = readStack(parametersOf(tool));
    const copied = segments[current];
    const added = { ...copied, bottomRadius: copied['topRadius'] };
    this.#change(tool, { segments: [...segments, added], current: segments.length });
    if (isTutorialPlaying()) Services.tutorialModeService.stepOrSegmentAdded();
  }

  async #remove(tool: Tool): Promise<void> {
    if (isTutorialPlaying()) {
      warn('messages/tutorials/actionBlockedByTutorial', { action: 'Remove segment' });
      return;
    }
    if (readStack(parametersOf(tool)).segments.length < 2) {
      warn('tools/helpers/shapeGenerator/shapeGeneratorLastSegmentRestriction');
      return;
    }
    if (!(await confirm(text('tools/helpers/shapeGenerator/deleteSegmentConfirmation'))) || !this.model) return;
    const { segments, current } = readStack(parametersOf(tool));
    const left = segments.toSpliced(current, 1);
    this.#change(tool, { segments: left, current: Math.min(current, left.length - 1) });
  }

  async #clear(tool: Tool, action = 'Clear segments'): Promise<void> {
    if (isTutorialPlaying()) {
      warn('messages/tutorials/actionBlockedByTutorial', { action });
      return;
    }
    if (!(await confirm(text('tools/helpers/shapeGenerator/deleteAllSegments'))) || !this.model) return;
    this.#change(tool, readStack(tool.getParametersDefaults()));
  }

  #pack(tool: Tool, name: string): ShapeMacro {
    return packMacro(name, readStack(parametersOf(tool)), parametersOf(tool), orientationOf());
  }

  #load(tool: Tool, stored: unknown): ShapeMacro {
    const { macro, segments, placement } = unpackMacro(stored, orientationOf());
    this.#change(tool, { segments, current: segments.length - 1 }, placement);
    return macro;
  }
}

Services.addFactory('shapeCreationService', () => new StackTool());
