import { THREEkv } from '../base/namespace';
import type { Geometry, Group as GroupContract } from './contracts';

const NAME_MARKER = '^utf8';

/** A name as it stands in texts that use commas and plus signs themselves: its bytes, each after a "&". */
export function encodeName(name: string): string {
  const bytes = new TextEncoder().encode(name);
  return `${NAME_MARKER}&${bytes.join('&')}`;
}

/** Reads an encoded name; older files hold the name itself. */
export function decodeName(text: string): string {
  const [marker, ...bytes] = text.split('&');
  if (marker !== NAME_MARKER) return text;
  return new TextDecoder().decode(Uint8Array.from(bytes.filter((byte) => byte !== '').map(Number)));
}

function readRecord(fields: string[]): Group {
  const node = new Group();
  node._ID = Number.parseInt(fields[0], 10);
  node._groupId = Number.parseInt(fields[2], 10);
  node._name = fields.length === 3 ? `part${node._groupId}` : decodeName(fields[3]);
  // Behind the plain names of older files comes what they have after a comma.
  node._origin = (fields[3]?.startsWith(NAME_MARKER) && fields[4]) || '';
  return node;
}

/** A node of the part tree. The leaves are the parts of an object, inner nodes gather them under a name. */
export class Group implements GroupContract {
  _ID = 0;
  _name = '';
  _groupId = 0;
  _origin = '';
  _parent: Group | null = null;
  _children: Group[] = [];
  _visible = true;
  _locked = false;
  _open = false;
  _selected = false;

  /** The tree as a text: the root first, then level by level. */
  pack(): string {
    const nodes = this.#breadthFirst();
    for (const [place, node] of nodes.entries()) node._ID = place;
    return nodes
      .map((node) => {
        const parent = node === this ? -1 : (node._parent?._ID ?? 0);
        const origin = node._origin && `,${node._origin}`;
        return `${node._ID},${parent},${node._groupId},${encodeName(node._name)}${origin}+`;
      })
      .join('');
  }

  /** Takes over the group and the children that the text describes; its own name stays. */
  unpack(text: string): void {
    const records = text
      .split('+')
      .map((record) => record.split(','))
      .filter((fields) => fields.length >= 3);
    if (records.length === 0) return;
    const nodes = records.map(readRecord);
    for (const [place, fields] of records.entries()) {
      const parent = Number.parseInt(fields[1], 10);
      if (parent >= 0 && place > 0) (nodes[parent] ?? nodes[0]).#adopt(nodes[place]);
    }
    this._groupId = nodes[0]._groupId;
    this._children = [];
    for (const child of nodes[0]._children) this.#adopt(child);
    this._parent = null;
  }

  /**
   * Folds chains of single children into one node and drops leaves without a group. What gathers parts becomes as
   * visible and as locked as those that are left; the root is as the object.
   */
  cleanUpTree(position?: number): void {
    for (let place = this._children.length - 1; place >= 0; place--) this._children[place].cleanUpTree(place);
    if (position !== undefined && this._children.length > 0) {
      this._visible = this._children.some(({ _visible }) => _visible);
      this._locked = this._children.every(({ _locked }) => _locked);
    }
    if (this._children.length === 1) {
      const [child] = this._children;
      this._name = child._name;
      this._groupId = child._groupId;
      this._selected = child._selected;
      this._origin ||= child._origin;
      this._children = [];
      for (const grandchild of child._children) this.#adopt(grandchild);
      this.cleanUpTree(position);
    } else if (this._children.length === 0 && this._groupId === -1 && position !== undefined) {
      this._parent?._children.splice(position, 1);
    }
  }

  clone(): Group {
    const copy = new Group();
    const { _ID, _name, _groupId, _origin, _visible, _locked, _open, _selected } = this;
    Object.assign(copy, { _ID, _name, _groupId, _origin, _visible, _locked, _open, _selected });
    for (const child of this._children) copy.#adopt(child.clone());
    return copy;
  }

  findPartById(id: number): Group | undefined {
    return this.#breadthFirst().find((node) => node._ID === id);
  }

  searchForGroupId(groupId: number): number {
    return this._children.findIndex((child) => child.getAllGroupIds().has(groupId));
  }

  /** Leaves whose group the map lacks have no group any more; inner nodes never had one. */
  reindexFromMap(oldToNewGroup: ReadonlyMap<number, number>): void {
    this.traverse((node) => {
      if (node._groupId >= 0) node._groupId = oldToNewGroup.get(node._groupId) ?? -1;
    });
  }

  addIncrement(increment: number): void {
    this.traverse((node) => {
      if (node._groupId >= 0) node._groupId += increment;
    });
  }

  getAllLeaves(): Group[] {
    const leaves: Group[] = [];
    this.traverse((node) => {
      if (node._children.length === 0) leaves.push(node);
    });
    return leaves;
  }

  getAllGroupIds(): Set<number> {
    const ids = new Set<number>();
    this.traverse((node) => {
      if (node._groupId >= 0) ids.add(node._groupId);
    });
    return ids;
  }

  getGroupIds(found: Record<number, unknown>): void {
    for (const id of this.getAllGroupIds()) found[id] = true;
  }

  /** One part per group, for objects that were stored without a tree. */
  populateChildrenFromIndex(groupIndex: number): void {
    this._children = [];
    this._groupId = groupIndex > 0 ? -1 : 0;
    for (let groupId = 0; groupIndex > 0 && groupId <= groupIndex; groupId++) {
      const part = new Group();
      part._ID = groupId + 1;
      part._name = `part${groupId}`;
      part._groupId = groupId;
      this.#adopt(part);
    }
  }

  /** Visits this node, then the nodes below it. */
  traverse(visit: (node: Group) => void): void {
    visit(this);
    for (const child of [...this._children]) child.traverse(visit);
  }

  traverseUp(visit: (ancestor: Group) => void): void {
    for (let ancestor = this._parent; ancestor; ancestor = ancestor._parent) visit(ancestor);
  }

  #adopt(child: Group): void {
    child._parent = this;
    this._children.push(child);
  }

  #breadthFirst(): Group[] {
    const nodes: Group[] = [this];
    for (const node of nodes) for (const child of node._children) nodes.push(child);
    return nodes;
  }
}

/** None of an object that is hidden as a whole: it is not drawn at all. */
export function hiddenPartsOf({ _groupObject: root }: Geometry): number[] {
  const ids: number[] = [];
  if (root?._visible) root.traverse(({ _groupId, _visible }) => void (_visible || ids.push(_groupId)));
  return ids;
}

declare module '../base/namespace' {
  interface KernelMembers {
    Group: typeof Group;
  }
}

THREEkv.Group = Group;
