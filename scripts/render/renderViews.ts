import { MathUtils } from 'three';
import type { ViewCamera } from '../../kernel/scene/viewCamera';
import { Services } from '../core/services';
import { encodePng, makeCanvas } from './canvases';
import { toColorText } from './colorTexts';
import type { Rectangle, RenderPanelProps, RenderSceneInput } from './contracts';
import type { RenderSession } from './renderSession';

const WHOLE_VIEW: Rectangle = { x: 0, y: 0, width: 1, height: 1 };
const PREVIEW_HALT = 0.1;
const FINAL_HALT = 0.03;

/** What every view works with; the properties are those of the moment. */
export interface ViewSurroundings {
  readonly session: RenderSession;
  readonly props: RenderPanelProps;
}

/** The editor's angle spans the view's height, the renderer's its shorter side. A parallel view zooms from its place. */
function findFieldOfView({ camera_fov, preview_width, preview_height }: RenderPanelProps, camera: ViewCamera): number {
  const share = Math.min(1, preview_width / preview_height || 1) / camera.magnification;
  if (share === 1) return camera_fov;
  return 2 * MathUtils.radToDeg(Math.atan(Math.tan(MathUtils.degToRad(camera_fov / 2)) * share));
}

export function makeSceneInput(props: RenderPanelProps, screenwindow = WHOLE_VIEW): RenderSceneInput {
  const camera = Services.cameraService.getCamera();
  return { ...props, camera, camera_fov: findFieldOfView(props, camera), screenwindow };
}

export function writeFilmText(props: RenderPanelProps, film_width: number, film_height: number, halt: number): string {
  const grid_size = Services.mainService.getGridSize();
  return Services.backendRenderer_sdl.filmSDL({ ...props, film_width, film_height, halt, grid_size });
}

/** The film on a canvas of the panel, over the background that the user has chosen. */
class PictureView {
  protected readonly tool: ViewSurroundings;
  protected readonly output: HTMLCanvasElement;
  readonly #film: HTMLCanvasElement;
  readonly #halt: number;

  constructor(tool: ViewSurroundings, output: HTMLCanvasElement, halt: number) {
    this.tool = tool;
    this.output = output;
    this.#film = makeCanvas(output.width, output.height);
    this.#halt = halt;
  }

  updateRender(): void {
    this.tool.session.updateRender(this.prepareFilm());
  }

  destructor(): void {
    this.output.remove();
  }

  protected takeFrames(): void {
    this.tool.session.setCanvas(this.#film);
    this.tool.session.onFrame = () => this._onFrame();
  }

  /** Lets the session fetch what the background needs, and answers the film text. */
  protected prepareFilm(): string {
    const { session, props } = this.tool;
    session.setCanvasAlpha(props.transparent_background !== 'original');
    return writeFilmText(props, this.output.width, this.output.height, this.#halt);
  }

  _onFrame(): void {
    const { transparent_background, background_color } = this.tool.props;
    const { width, height } = this.output;
    const context = this.output.getContext('2d');
    if (!context) return;
    context.clearRect(0, 0, width, height);
    if (transparent_background === 'color') {
      context.fillStyle = toColorText(background_color);
      context.fillRect(0, 0, width, height);
    }
    context.drawImage(this.#film, 0, 0);
  }
}

/** As wide as its place in the panel, and of the view's shape. */
export class RenderPreview extends PictureView {
  readonly sizes: Pick<
    RenderPanelProps,
    'preview_width' | 'preview_height' | 'preview_css_width' | 'preview_css_height'
  >;

  constructor(tool: ViewSurroundings) {
    const { clientWidth, clientHeight } = Services.rendererService.canvas;
    const cssWidth = Math.max(
      1,
      Math.round(tool.props.preview_placeholder.current?.getBoundingClientRect().width ?? 0),
    );
    const cssHeight = Math.max(1, Math.round((cssWidth / (clientWidth || 1)) * clientHeight));
    const [width, height] = [cssWidth, cssHeight].map((size) => Math.max(1, Math.round(size * devicePixelRatio)));
    super(tool, makeCanvas(width, height), PREVIEW_HALT);
    this.sizes = {
      preview_width: width,
      preview_height: height,
      preview_css_width: cssWidth,
      preview_css_height: cssHeight,
    };
    Object.assign(this.output.style, { width: `${cssWidth}px`, height: `${cssHeight}px` });
    tool.props.preview_canvas_container.current?.append(this.output);
  }

  start(): void {
    this.takeFrames();
    this.tool.session.create(
      Services.backendRenderer_sdl.sceneSDL(makeSceneInput(this.tool.props)),
      this.prepareFilm(),
    );
  }

  updateScene(): void {
    this.tool.session.updateScene(Services.backendRenderer_sdl.sceneSDL_diff(makeSceneInput(this.tool.props)));
  }
}

function findCroppedWindow({
  crop,
  preview_css_width: width,
  preview_css_height: height,
}: RenderPanelProps): Rectangle {
  return {
    x: crop.x / width,
    y: 1 - (crop.y + crop.height) / height,
    width: crop.width / width,
    height: crop.height / height,
  };
}

/** The cropped part of the preview at the final size. It starts with its creation. */
export class FinalRender extends PictureView {
  constructor(tool: ViewSurroundings) {
    const { session, props } = tool;
    super(tool, makeCanvas(props.final_width, props.final_height), FINAL_HALT);
    props.finalRenderCanvasContainer.current?.append(this.output);
    this.takeFrames();
    session.updateScene(Services.backendRenderer_sdl.sceneSDL_diff(makeSceneInput(props, findCroppedWindow(props))));
    session.updateRender(this.prepareFilm(), true);
  }

  toBlob(): Promise<Blob> {
    return encodePng(this.output);
  }
}
