import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { ToolsAPI } from './toolsAPI';

/** A parameter of a shape, as the catalogue lists it. */
export interface PrimitiveSetting {
  name: string;
  type: string;
  defaultValue: unknown;
  min?: number | '';
  max?: number | '';
  isUnit?: boolean;
  gridSizeFactor?: number;
  gridSizeMinFactor?: number;
  keepDefaultValue?: boolean;
}

/** What the declarations need to know of a shape in the catalogue. */
export interface DeclaredPrimitive {
  /** Without a tool of its own when false. */
  ifCreateTool?: boolean | 0;
  uiTemplate?: string;
  settings?: Readonly<Record<string, PrimitiveSetting>> | readonly PrimitiveSetting[];
}

/** What some declarations read when they are made or asked. */
export interface DeclarationSources {
  selectedObjects(): readonly SceneObject[];
  primitives(): Readonly<Record<string, DeclaredPrimitive>>;
}

/** Declares the program's standard tools. */
export interface PredefinedToolsProvider {
  initializeDefaultTools(toolsAPI: ToolsAPI): void;
}

declare module '../core/services' {
  interface ServiceMap {
    predefinedToolsProvider: PredefinedToolsProvider;
  }
}

/** Each area declares its tools in a file of its own. */
const declarations = import.meta.glob<(toolsAPI: ToolsAPI, sources: DeclarationSources) => void>(
  './declarations/*.ts',
  { eager: true, import: 'declareTools' },
);

Services.addFactory('predefinedToolsProvider', [
  'threejsService',
  'sceneCellBrowserService',
  (threejsService, sceneCellBrowserService) => ({
    initializeDefaultTools(toolsAPI) {
      const sources: DeclarationSources = {
        selectedObjects: () => threejsService.getSelectedObjects(),
        primitives: () => sceneCellBrowserService.getPrimitives(),
      };
      for (const declareTools of Object.values(declarations)) declareTools(toolsAPI, sources);
    },
  }),
]);
