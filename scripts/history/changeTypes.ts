/** The kinds of changes that the history knows. */
export const PredefinedChangeTypes = {
  transformationChange: 'transformationChange',
  visibilityChange: 'visibilityChange',
  objectLockChange: 'objectLockChange',
  objectColorChange: 'objectColorChange',
  objectFaceColorChange: 'objectFaceColorChange',
  objectMaterialChange: 'objectMaterialChange',
  objectTransformed: 'objectTransformed',
  addObject: 'addObject',
  removeObject: 'removeObject',
  replaceObject: 'replaceObject',
  selectionUpdate: 'selectionUpdate',
  workspaceResize: 'workspaceResize',
  referenceImageUpdate: 'referenceImageUpdate',
  changeObjectName: 'changeObjectName',
  changeObjectOpacity: 'changeObjectOpacity',
  dimensionAdded: 'dimensionAdded',
  dimensionsAdded: 'dimensionsAdded',
  dimensionRemoved: 'dimensionRemoved',
  dimensionsRemoved: 'dimensionsRemoved',
  dimensionUpdated: 'dimensionUpdated',
  toolSettingsChanged: 'toolSettingsChanged',
} as const;
export type ChangeType = keyof typeof PredefinedChangeTypes;

type FilingClass = 'added' | 'removed' | 'updated' | 'special';

const OTHER_FILING: { readonly [Type in ChangeType]?: FilingClass } = {
  addObject: 'added',
  removeObject: 'removed',
  selectionUpdate: 'special',
  workspaceResize: 'special',
  referenceImageUpdate: 'special',
  toolSettingsChanged: 'special',
};

/** Where an operation keeps a change of that type. */
export function filingClassOf(type: string): FilingClass {
  if (!Object.hasOwn(PredefinedChangeTypes, type)) throw new Error(`Unknown change type: ${type}`);
  return OTHER_FILING[type as ChangeType] ?? 'updated';
}
