import { type RecordLayout, unpackAnimationData, unpackAnimationGeometryData } from '../../animation/animationPacking';
import { Geometry } from '../geometry';
import { ProfileGeometry } from '../sketch/profileGeometry';
import { GeometryPackerBase, PROPERTIES_ENTRY } from './geometryPackerBase';
import { closeGroupGaps, HIGHEST_GROUP, highestGroupInUse } from './groupNumbers';
import { type LoadedObjectPackage, readNumber, readNumbers, readText } from './objectPackage';
import { GEOMETRY_TYPES } from './oldPackages';
import { type Property, property } from './packer';
import { readProfileArcs, readProfileEdges, readProfileSplines, readProfileVertices } from './readProfile';
import { readFaceData, readVertices } from './readTopology';

export type AnyGeometry = Geometry | ProfileGeometry;

/** Reads geometries as they have been stored since the packages became binary. */
export class GeometryPackerV5 extends GeometryPackerBase {
  override currentPackerName = 'GeometryPackerV5';
  override readonly PROPERTIES: Readonly<Record<string, Property>> = {
    PACKER_VERSION: property(0, 'packerVersion'),
    GEOMETRY_TYPE: property(1, 'geometryType'),
    GROUP_INDEX: property(2, 'groupIndex', 'Int8'),
  };
  protected readonly recordLayout: RecordLayout = 'old';

  unpack(source: LoadedObjectPackage): AnyGeometry {
    const properties = this.readProperties(source, PROPERTIES_ENTRY);
    const type = readNumber(source, 'geometryType') ?? properties.geometryType;
    const groupIndex = readNumber(source, 'groupIndex') ?? properties.groupIndex ?? 0;
    this.startUnpacking(source);
    this.checkForHeader();
    const isMesh = type === GEOMETRY_TYPES.mesh || readText(source, 'geometryType') === 'mesh';
    const geometry = isMesh ? this.unpackMesh(source) : this.unpackProfile(source);
    this.unpackGroupsAndMetadata(geometry, source, groupIndex);
    this.unpackAnimations(geometry, source);
    return geometry;
  }

  protected unpackMesh(source: LoadedObjectPackage): Geometry {
    const geometry = new Geometry();
    readVertices(geometry, source, true);
    readFaceData(geometry, source);
    return geometry;
  }

  protected unpackProfile(source: LoadedObjectPackage): ProfileGeometry {
    const geometry = new ProfileGeometry();
    readProfileVertices(geometry, source);
    readProfileEdges(geometry, source);
    readProfileSplines(geometry, source, true);
    readProfileArcs(geometry, source, true);
    return geometry;
  }

  /** The stored index is one small byte: a higher number that is in use wins. */
  protected unpackGroupsAndMetadata(geometry: AnyGeometry, source: LoadedObjectPackage, groupIndex: number): void {
    const tree = readText(source, 'groupObject');
    if (tree) geometry._groupObject.unpack(tree);
    let highest = highestGroupInUse(geometry);
    if (highest > HIGHEST_GROUP) highest = closeGroupGaps(geometry);
    geometry._groupIndex = Math.max(Math.min(groupIndex, HIGHEST_GROUP), highest);
    if (!tree && geometry._groupIndex > 0) geometry._groupObject.populateChildrenFromIndex(geometry._groupIndex);
  }

  protected unpackAnimations(geometry: AnyGeometry, source: LoadedObjectPackage): void {
    const state = Float32Array.from(readNumbers(source, 'storedGeometryDataForAnimations') ?? []);
    if (state.length <= 1) return;
    unpackAnimationGeometryData(state, geometry);
    const records = readText(source, 'animations') ?? '';
    if (records.includes(',')) unpackAnimationData(records, Math.trunc(state[3]), geometry, this.recordLayout);
  }
}
