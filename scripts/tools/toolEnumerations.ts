/** The families of tools; a tool belongs to one of them for ever. */
export const KnownToolsTypes = {
  selection: 'selection',
  transformation: 'transformation',
  sculpting: 'sculpting',
  basicDrawing: 'basicDrawing',
  drawing: 'drawing',
  primitives: 'primitives',
  helpers: 'helpers',
  toolkit: 'toolkit',
  rendering: 'rendering',
  utilities: 'utilities',
} as const;
export type ToolTypeId = keyof typeof KnownToolsTypes;

export const ToolStates = { Active: 'active', Paused: 'paused', Inactive: 'inactive' } as const;
export type ToolState = (typeof ToolStates)[keyof typeof ToolStates];

/** What the delete commands do while a tool holds unsaved changes. */
export const DeletionModes = {
  Default: 'default',
  CancelTransform: 'cancelTransform',
  FinalizeTransform: 'finalizeTransform',
} as const;
export type DeletionMode = (typeof DeletionModes)[keyof typeof DeletionModes];

/** What becomes of the changes that wait for a save. */
export type ToolEnding = 'saveChanges' | 'discardChanges';

export const TransformationsBlockModes = { None: 'none', All: 'all' } as const;
export type TransformationsBlockMode = (typeof TransformationsBlockModes)[keyof typeof TransformationsBlockModes];

export const ApplyBasedToolsRelations = {
  None: 'none',
  ApplyBasedTool: 'applyBasedTool',
  BlockApplyBasedTools: 'blockApplyBasedTools',
} as const;
export type ApplyBasedToolsRelation = (typeof ApplyBasedToolsRelations)[keyof typeof ApplyBasedToolsRelations];

/** How a tool lives, told by the hooks that its service offers. */
export interface UsageModel {
  readonly name: string;
  readonly dynamic?: boolean;
  readonly allowPause?: boolean;
  readonly explicitSave?: boolean;
  readonly quick?: boolean;
}

export const UsageModels = {
  Normal: { name: 'normal' },
  Dynamic: { name: 'dynamic', dynamic: true, allowPause: true },
  ExplicitSave: { name: 'explicitSave', explicitSave: true },
  InstantApply: { name: 'instantApply' },
  Quick: { name: 'quick', quick: true },
} as const satisfies Record<string, UsageModel>;

/** Given as the last argument of a parameter change, it keeps the change silent. */
export class SkipNotificationToken {}
export const skipNotification = new SkipNotificationToken();

/** Returned by an `activate` hook that refuses to start. */
export class ToolActivationDeclineToken {}
export const toolActivationDeclined = new ToolActivationDeclineToken();

/** The `quickApply` member of services that do all their work inside `activate`. */
export const QuickApplyImplementation = { name: 'QuickApplyImplementation' } as const;
