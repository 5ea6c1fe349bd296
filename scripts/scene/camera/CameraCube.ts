import { THREEkv } from '../../../kernel/base/namespace';

declare module '../../../kernel/base/namespace' {
  interface KernelMembers {
    CameraCube: typeof CameraCube;
  }
}

/** The numbers are the keys that turn the camera to that side. */
const FACES = [
  ['top', 'TOP<br>(5)'],
  ['front', 'FRONT<br>(2)'],
  ['right', 'RIGHT<br>(6)'],
  ['back', 'BACK<br>(8)'],
  ['left', 'LEFT<br>(4)'],
  ['bottom', 'BOTTOM<br>(9)'],
] as const;
type CubeFace = (typeof FACES)[number][0];

const ROWS = [
  ['Top', 19],
  ['Middle', 40],
  ['Bottom', 19],
] as const;
const COLUMNS = [
  ['Left', 20],
  ['Middle', 40],
  ['Right', 20],
] as const;

type Chevron = 'up' | 'down' | 'left' | 'right';
type ArrowCell = readonly [className: string, arrow?: string, chevron?: Chevron];

const CUBE_CELL = 'cube';

/** The arrows around the cube, row by row. */
const ARROWS: readonly (readonly (ArrowCell | typeof CUBE_CELL)[])[] = [
  [['cube-arrow'], ['up-arrow', 'mainUpArrow', 'up'], ['cube-arrow']],
  [
    ['cube-arrow', 'upLeftArrow', 'left'],
    ['up-arrow', 'secondaryUpArrow', 'up'],
    ['cube-arrow', 'upRightArrow', 'right'],
  ],
  [['left-arrow', 'leftArrow', 'left'], CUBE_CELL, ['right-arrow', 'rightArrow', 'right']],
  [
    ['cube-arrow', 'downLeftArrow', 'left'],
    ['down-arrow', 'secondaryDownArrow', 'down'],
    ['cube-arrow', 'downRightArrow', 'right'],
  ],
  [['cube-arrow'], ['down-arrow', 'mainDownArrow', 'down'], ['cube-arrow']],
];

const CHEVRONS: Readonly<Record<Chevron, string>> = {
  up: 'crv-icon-chevron-left gly-rotate-90',
  down: 'crv-icon-chevron-right gly-rotate-90',
  left: 'crv-icon-chevron-left',
  right: 'crv-icon-chevron-right',
};

function make<Name extends keyof HTMLElementTagNameMap>(name: Name, className = ''): HTMLElementTagNameMap[Name] {
  const element = document.createElement(name);
  if (className) element.className = className;
  return element;
}

/** The page elements of one view cube; its owner turns it with the camera and acts on clicks. */
export class CameraCube {
  readonly index: number;
  readonly dom: HTMLDivElement;
  /** Carries the six faces and is turned in space. */
  readonly section = make('section', 'cameraCube');

  constructor(extraClass: string, index: number) {
    this.index = index;
    this.dom = make('div', `cube-main-div-${index} cube-main-div-four-viewpors-${index} cameraCubeMainDom`);
    const article = make('div', `noselect ${extraClass}`);
    article.id = 'cameraCubeArticle';
    article.append(this.#makeArrows());
    const buttons = make('div');
    buttons.innerHTML = this.getButtonsHtml();
    this.dom.append(article, buttons);
    for (const [face, label] of FACES) this.generateCubeSide(face, label);
  }

  generateCubeSide(face: CubeFace, label: string): void {
    const table = make('table', 'cameraCubeTable');
    for (const [rowName, height] of ROWS) {
      const row = table.insertRow();
      for (const [columnName, width] of COLUMNS) {
        const cell = row.insertCell();
        cell.id = `${face}${rowName}${columnName}_${this.index}`;
        cell.height = String(height);
        cell.width = String(width);
        if (rowName !== 'Middle' || columnName !== 'Middle') continue;
        cell.align = 'center';
        cell.innerHTML = label;
      }
    }
    const side = make('div', `cameraCubeSide cameraCubeSide-${face}`);
    side.append(table);
    this.section.append(side);
  }

  /** The buttons of the same view: back to the start, what a drag does, and the kind of projection. */
  getButtonsHtml(): string {
    const { index } = this;
    return `
<span class="camera-button camera-reset-${index}" data-id="${index}"><i class="crv-icon-reset-camera"></i></span>
<span class="camera-button camera-move-${index} moveCameraMode" data-id="${index}"><i class="crv-icon-rotate-camera"></i><i class="move-camera-arrow crv-icon-chevron-down"></i><span class="camera-modes"></span></span>
<span class="camera-button camera-projection-${index} perspectiveCameraMode" data-id="${index}"><i class="crv-icon-perspective-camera"></i><i class="perspective-camera-arrow crv-icon-chevron-down"></i><span class="camera-perspective-modes"></span></span>`;
  }

  #makeArrows(): HTMLTableElement {
    const table = make('table');
    table.id = 'cameraOperations';
    for (const cells of ARROWS) {
      const row = table.insertRow();
      for (const content of cells) {
        const cell = row.insertCell();
        if (content === CUBE_CELL) {
          const view = make('article', 'cameraCubeViewPort');
          view.append(this.section);
          cell.append(view);
          continue;
        }
        const [className, arrow, chevron] = content;
        cell.className = className;
        if (arrow && chevron) cell.append(this.#makeArrow(arrow, chevron));
      }
    }
    return table;
  }

  #makeArrow(name: string, chevron: Chevron): HTMLSpanElement {
    const arrow = make('span', CHEVRONS[chevron]);
    arrow.id = `${name}_${this.index}`;
    arrow.ariaHidden = 'true';
    arrow.style.visibility = 'hidden';
    return arrow;
  }
}

THREEkv.CameraCube = CameraCube;
