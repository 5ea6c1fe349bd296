/** A picture drawn as SVG, and the file it becomes. */
export interface Picture {
  file: string;
  width: number;
  height: number;
  svg: string;
}

const FONT = 'font-family="Inter, Segoe UI, Roboto, Noto Sans, DejaVu Sans, sans-serif" font-weight="600"';
const DARK_INK = '#2c3238';
const LIGHT_INK = '#dfe4e8';

function wrap(width: number, height: number, content: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`;
}

/**
 * Marks for 100 mm: it is repeated along the edges of the workspace. Above the line it stays clear, or the line would
 * show on the other side of the strip as well.
 */
function ruler(file: string, ink: string): Picture {
  const [width, height, clear] = [500, 100, 3];
  const marks = Array.from({ length: 10 }, (_, tenth) => {
    const length = tenth === 0 ? 78 : tenth === 5 ? 52 : 30;
    const thickness = tenth === 0 ? 7 : 4;
    return `<rect x="${tenth * 50}" y="${clear}" width="${thickness}" height="${length}" fill="${ink}"/>`;
  });
  return {
    file,
    width,
    height,
    svg: wrap(width, height, `<rect y="${clear}" width="${width}" height="5" fill="${ink}"/>${marks.join('')}`),
  };
}

function label(file: string, text: string, ink: string): Picture {
  // Smaller pictures are drawn by their nearest pixel: this one is about as large as it is seen, and has soft edges.
  const [width, height] = [96, 48];
  const soften = '<filter id="soft"><feGaussianBlur stdDeviation="0.35 0.6"/></filter>';
  const content = `${soften}<text x="48" y="31" text-anchor="middle" font-size="19" letter-spacing="2" filter="url(#soft)" ${FONT} fill="${ink}">${text}</text>`;
  return { file, width, height, svg: wrap(width, height, content) };
}

const SIDES = ['Front', 'Back', 'Left', 'Right'];

/** A grey ball in soft light from above, from which gizmos and previews take their shading. */
const ball: Picture = {
  file: 'matcap/matcap001.jpg',
  width: 256,
  height: 256,
  svg: wrap(
    256,
    256,
    `<defs><radialGradient id="light" cx="0.42" cy="0.32" r="0.72">
      <stop offset="0" stop-color="#f4f5f6"/><stop offset="0.35" stop-color="#c6cacd"/>
      <stop offset="0.75" stop-color="#7f858a"/><stop offset="1" stop-color="#4a4f54"/>
    </radialGradient></defs><rect width="256" height="256" fill="#4a4f54"/><circle cx="128" cy="128" r="127" fill="url(#light)"/>`,
  ),
};

/** Marks all around a ring; the longest lies to the left, where a turn begins. */
function protractor(file: string, ink: string): Picture {
  const marks = Array.from({ length: 72 }, (_, place) => {
    const angle = place * 5;
    const length = angle % 90 === 0 ? 44 : angle % 45 === 0 ? 34 : angle % 15 === 0 ? 24 : 12;
    const x = angle === 0 ? 34 : 48;
    return `<rect x="${x}" y="${254.5}" width="${length + 48 - x}" height="3" fill="${ink}" transform="rotate(${angle} 256 256)"/>`;
  });
  const ring = `<circle cx="256" cy="256" r="208" fill="${ink}" fill-opacity="0.08" stroke="${ink}" stroke-width="3"/>`;
  return { file, width: 512, height: 512, svg: wrap(512, 512, ring + marks.join('')) };
}

export const PICTURES: readonly Picture[] = [
  protractor('gizmo/protractor.png', DARK_INK),
  protractor('gizmo/dark-protractor.png', LIGHT_INK),
  ruler('rulers/ruler.png', DARK_INK),
  ruler('rulers/dark-ruler.png', LIGHT_INK),
  ...SIDES.map((side) => label(`rulers/${side.toLowerCase()}Label.png`, side.toUpperCase(), DARK_INK)),
  ...SIDES.map((side) => label(`rulers/dark${side}Label.png`, side.toUpperCase(), LIGHT_INK)),
  ball,
];
