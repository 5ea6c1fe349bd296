import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { ToolsAPI } from './toolsAPI';

/** A parameter of a shape, as the catalogue lists it. */
export interface PrimitiveSetting {
  name: string;
  type: string;
  defaultValue: unknown;
  /** Of a choice. */
  options?: readonly unknown[];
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
interface PredefinedToolsProvider {
  initializeDefaultTools(toolsAPI: ToolsAPI): void;
}

declare module '../core/services' {
  interface ServiceMap {
    predefinedToolsProvider: PredefinedToolsProvider;
  }
}

/** In the folder of each tool. */
const declarations = import.meta.glob<(toolsAPI: ToolsAPI, sources: DeclarationSources) => void>(
  '../*/*/declaration.ts',
  { eager: true, import: 'declareTools' },
);

/** The search lists tools in this order; those not named follow in the order of their folders. */
const TOOLKIT_ORDER = `extrusion inset chamfer fillet manifold boolean union difference intersection roundCorners
  simplifyShape magicFix magicBlocks followPath resolution playAnimation recordAnimation stopRecordingAnimation revolve
  addDetails measurements dimensions projections`.split(/\s+/);
const RENDERING_ORDER = ['material', 'backendRenderer', 'backendRendererBaking'];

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
      toolsAPI.Toolkit.putFirst(TOOLKIT_ORDER);
      toolsAPI.Rendering.putFirst(RENDERING_ORDER);
    },
  }),
]);
