import { makeShapeGeometry } from '../../../kernel/mesh/shapeGeometry';
import { makeSpiral } from '../../../kernel/profile/contours/spiral';
import { SpiralGeometry } from '../../../kernel/shapes/spiralGeometry';
import { count, length } from '../shapeSettings';
import type { GeneratorDeclaration } from './generatorDeclaration';

const radius = (name: string) => ({ ...length(name, 40), gridSizeFactor: 1 / 4 });

export const spiralGenerator: GeneratorDeclaration = {
  settings: [
    radius('topRadius'),
    radius('bottomRadius'),
    length('height', 50),
    count('revolutions', 50, 1, 2500),
    length('topThickness', 5),
    length('bottomThickness', 5),
    { ...count('rotationAmount', 0.5, 0.5, 0.5) },
    count('edges', 8, 1, 64),
    count('radialSegments', 100, 1, 5000),
  ],
  rows: [
    { name: 'topRadius' },
    { name: 'bottomRadius' },
    { name: 'height' },
    { name: 'revolutions' },
    { name: 'topThickness', step: 0.1 },
    { name: 'bottomThickness', step: 0.1 },
    { name: 'edges' },
    { name: 'radialSegments' },
  ],
  async build(values, turn) {
    const spiral = makeSpiral(
      values.size('bottomRadius'),
      values.size('topRadius'),
      values.size('height'),
      values.size('revolutions'),
      values.size('topThickness'),
      values.size('bottomThickness'),
      values.size('rotationAmount'),
      values.count('edges'),
      values.count('radialSegments'),
      ...turn,
    );
    const geometry = spiral instanceof SpiralGeometry ? await makeShapeGeometry(spiral) : spiral;
    return [{ type: 'spiral', geometry }];
  },
};
