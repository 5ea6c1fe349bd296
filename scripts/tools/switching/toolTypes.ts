import type { Tool } from '../tool';
import type { ToolTypeId } from '../toolEnumerations';
import type { ToolTypes } from '../toolsAPI';
import type { ToolFramework } from './toolFramework';
import {
  NamePolicies,
  type NamePolicy,
  type RegistryLinks,
  type ToolTypeCondition,
  ToolTypeRegistry,
} from './toolTypeRegistry';

const TYPES: readonly [member: keyof ToolTypes, id: ToolTypeId, cancelNamePolicy: NamePolicy][] = [
  ['Selection', 'selection', NamePolicies.Tool],
  ['Transformation', 'transformation', NamePolicies.Tool],
  ['Sculpting', 'sculpting', NamePolicies.ToolTypeGeneric],
  ['BasicDrawing', 'basicDrawing', NamePolicies.ToolTypeGeneric],
  ['Drawing', 'drawing', NamePolicies.ToolTypeGeneric],
  ['Primitives', 'primitives', NamePolicies.Tool],
  ['Helpers', 'helpers', NamePolicies.Tool],
  ['Toolkit', 'toolkit', NamePolicies.Tool],
  ['Rendering', 'rendering', NamePolicies.Tool],
  ['Utilities', 'utilities', NamePolicies.Tool],
];

/** The registries of all tool types, by their name and by their id, with the live flags that conditions read. */
export class ToolTypeTable {
  readonly conditions: Record<string, ToolTypeCondition> = {};
  readonly members: ToolTypes;
  readonly #byId = new Map<string, ToolTypeRegistry>();

  constructor(framework: ToolFramework, links: RegistryLinks) {
    const registries = TYPES.map(([member, id, policy]) => {
      if (this.#byId.has(id)) throw new Error('Tool types must be unique');
      const registry = new ToolTypeRegistry(framework, links, id, policy);
      this.#byId.set(id, registry);
      this.conditions[id] = registry._data;
      return [member, registry] as const;
    });
    this.members = Object.fromEntries(registries) as unknown as ToolTypes;
  }

  isKnown = (typeId: string): boolean => this.#byId.has(typeId);

  resolve(typeId: string): ToolTypeRegistry {
    const registry = this.#byId.get(typeId);
    if (!registry) throw new Error(`There is no tool type ${typeId}`);
    return registry;
  }

  /** The registry that holds the tool: a transformation may have been declared under another type. */
  ownerOf(tool: Tool): ToolTypeRegistry {
    for (const registry of this.#byId.values()) if (registry.getTools().includes(tool)) return registry;
    return this.resolve(tool.typeId);
  }
}
