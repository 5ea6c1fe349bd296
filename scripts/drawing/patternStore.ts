import { SVGLoader } from 'three/examples/jsm/loaders/SVGLoader.js';
import { FillPattern, scalePattern } from '../../kernel/drawing/fillPattern';
import type { PathSet } from '../../kernel/profile/outlines/paths';
import { isInvisible } from '../../kernel/profile/svg/drawingWalk';
import { Services } from '../core/services';

export const NO_PATTERN = 'none';

/** The patterns that freehand strokes can show. The user's own stay for as long as the page lives. */
interface PatternStore {
  /** Loads the patterns that come with the program, once. */
  init(): Promise<void>;
  getPatternTypes(): readonly string[];
  /** False when the drawing holds no outline that covers an area. */
  add(name: string, svg: string): boolean;
  canBeRemoved(name: string): boolean;
  remove(name: string): void;
  /** Undefined for no pattern. */
  make(name: string, scale: number, gridSize: number): FillPattern | undefined;
}

declare module '../core/services' {
  interface ServiceMap {
    patternStore: PatternStore;
  }
}

const BUILT_IN = [
  ['Text', 'svg.svg'],
  ['Stars', 'stars.svg'],
  ['Pattern', 'pattern.svg'],
] as const;
const DIVISIONS_PER_CURVE = 5;

/** The drawing is only read, never put into a page: whatever scripts it holds stay dead. */
function readOutlines(svg: string): PathSet {
  const seen = new SVGLoader().parse(svg).paths.filter(({ userData }) => !isInvisible(userData ?? {}));
  const shapes = seen.flatMap((path) => SVGLoader.createShapes(path));
  return shapes.map((shape) => shape.getPoints(DIVISIONS_PER_CURVE).map(({ x, y }) => ({ X: x, Y: y })));
}

Services.addFactory('patternStore', [
  'siteLoader',
  (siteLoader): PatternStore => {
    const patterns = new Map<string, PathSet>();
    let loading: Promise<void> | undefined;
    const load = async (name: string, file: string) => {
      const url = siteLoader.resolveDeploymentUrl(`~currentDeployment/img/svgTypes/${file}`);
      try {
        const response = await fetch(url);
        if (!response.ok) throw new Error(`The server answered ${response.status}.`);
        return await response.text();
      } catch (error) {
        globalThis.reportAppWarning(`The pattern "${name}" could not be loaded.`, error);
        return '';
      }
    };
    const store: PatternStore = {
      init() {
        loading ??= Promise.all(BUILT_IN.map(([name, file]) => load(name, file))).then((files) => {
          for (const [index, svg] of files.entries()) if (svg) store.add(BUILT_IN[index][0], svg);
        });
        return loading;
      },
      getPatternTypes: () => [NO_PATTERN, ...patterns.keys()],
      add(name, svg) {
        const outlines = scalePattern(readOutlines(svg));
        if (outlines) patterns.set(name, outlines);
        return outlines !== undefined;
      },
      canBeRemoved: (name) => patterns.has(name) && !BUILT_IN.some(([builtIn]) => builtIn === name),
      remove(name) {
        if (store.canBeRemoved(name)) patterns.delete(name);
      },
      make(name, scale, gridSize) {
        const outlines = patterns.get(name);
        return outlines && new FillPattern(outlines, scale, gridSize);
      },
    };
    return store;
  },
]);
