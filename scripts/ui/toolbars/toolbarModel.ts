import type { ToolbarGroupDefinition } from './definitions';
import { ToolbarButtonGroup } from './toolbarButtonGroup';

/** One toolbar, as its markup shows it. */
export class ToolbarModel {
  readonly id: string;
  readonly groups: ToolbarButtonGroup[] = [];
  readonly groupsMap: Record<string, ToolbarButtonGroup> = Object.create(null);
  /** The group of each item, by the item's id. */
  readonly itemGroupMap: Record<string, string> = Object.create(null);

  constructor(id: string) {
    this.id = id;
  }

  /** Adds groups; one whose id is known gets the new one's items. */
  addButtonGroupsFromRawData(definitions: readonly ToolbarGroupDefinition[]): void {
    for (const definition of definitions) {
      const known = this.groupsMap[definition.id];
      if (known) known.addButtonsOrDropdownsFromRawData(definition.children ?? []);
      else {
        const group = new ToolbarButtonGroup(definition, this.id);
        this.groupsMap[definition.id] = group;
        this.groups.push(group);
      }
    }
    for (const group of this.groups) {
      group.updateComputedProperties();
      for (const { id } of group.buttons) if (id) this.itemGroupMap[id] = group.id;
    }
  }

  refresh(): void {
    for (const group of this.groups) group.updateButtonsMarkup();
  }
}
