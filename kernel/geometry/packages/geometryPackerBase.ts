import { GEOMETRY_TYPES } from './oldPackages';
import { Packer, type Property, property } from './packer';

export const PROPERTIES_ENTRY = 'geometryProperties';

export abstract class GeometryPackerBase extends Packer {
  static readonly knownGeometryTypes = GEOMETRY_TYPES;
  readonly name = 'GeometryPacker';
  readonly knownGeometryTypes = GEOMETRY_TYPES;
  readonly CURRENT_GEOMETRY_PACKER_VERSION = 6;
  readonly PROPERTIES: Readonly<Record<string, Property>> = {
    PACKER_VERSION: property(0, 'CURRENT_GEOMETRY_PACKER_VERSION'),
  };
}
