/*
 * Replaces polygon lists in COLLADA text by `<triangles>` where a polygon has more than four
 * corners. The XML is parsed only to look things up; the changes are made in the text itself, so
 * all that lies outside the lists stays as it was. A mesh whose points can't be read plainly is
 * left alone.
 */
import type { Bytes } from '../../../native/messages';
import { triangulate } from '../readers/polygons';
import { readText } from '../textForm';
import { findChildren, parseXml, type XmlElement } from '../xml';

const readNumbers = (text = '') => Float64Array.from(text.trim().split(/\s+/), Number);

/** x, y, z of the points that the faces of the mesh name. */
function readPoints(mesh: XmlElement): Float64Array | undefined {
  const [vertices] = findChildren(mesh, 'vertices');
  const input = vertices?.children.find(({ attributes }) => attributes['semantic'] === 'POSITION');
  const source = findChildren(mesh, 'source').find(
    ({ attributes }) => `#${attributes['id']}` === input?.attributes['source'],
  );
  const accessor = source?.children.flatMap((child) => findChildren(child, 'accessor'))[0];
  // The ids of points are used directly as places in the list, which holds only for three numbers
  // a point from the start on.
  const isPlain = accessor?.attributes['stride'] === '3' && Number(accessor.attributes['offset'] ?? 0) === 0;
  return source && isPlain ? readNumbers(findChildren(source, 'float_array')[0]?.text) : undefined;
}

/** The numbers of each outline, `width` for each corner. */
function readOutlines(list: XmlElement, width: number): Float64Array[] {
  const outlines = findChildren(list, 'p').map(({ text }) => readNumbers(text));
  if (list.name === 'polygons') return outlines;
  let end = 0;
  // All outlines stand in one `p`, cut by their counts: with a width of 2, counts of 4 and 5 take
  // numbers 0 to 7 and 8 to 17.
  return Array.from(readNumbers(findChildren(list, 'vcount')[0]?.text), (count) => {
    end += count * width;
    return outlines[0].subarray(end - count * width, end);
  });
}

function divideList(text: string, points: Float64Array): string {
  const [list] = parseXml(text).children;
  const inputs = findChildren(list, 'input');
  // Inputs can share an offset, so the largest one decides, not their number: offsets 0, 1 and 1
  // make a width of 2.
  const width = Math.max(...inputs.map(({ attributes }) => Number(attributes['offset']))) + 1;
  const place = Number(inputs.find(({ attributes }) => attributes['semantic'] === 'VERTEX')?.attributes['offset']);
  const outlines = readOutlines(list, width);
  // Holes have a form of their own, which the module knows.
  if (findChildren(list, 'ph').length > 0 || !outlines.some(({ length }) => length > 4 * width)) return text;
  const corners = outlines.flatMap((outline) => {
    const ids = Array.from({ length: outline.length / width }, (_, corner) => outline[corner * width + place]);
    const divided = ids.length > 2 ? triangulate(points, ids) : [];
    // Copies all numbers of a corner, so normals and texture places stay with their point. The
    // input tags, taken over below as they are, still fit.
    return divided.map((corner) => outline.subarray(corner * width, (corner + 1) * width).join(' '));
  });
  const material = /\smaterial="[^"]*"/.exec(text.slice(0, text.indexOf('>')))?.[0] ?? '';
  const inputTags = text.match(/<input\b[^>]*>/g) ?? [];
  return `<triangles count="${corners.length / 3}"${material}>${inputTags.join('')}<p>${corners.join(' ')}</p></triangles>`;
}

function divideMesh(text: string): string {
  if (!/<(polylist|polygons)\b/.test(text)) return text;
  const points = readPoints(parseXml(text).children[0]);
  return points
    ? text.replace(/<(polylist|polygons)\b[^>]*>[\s\S]*?<\/\1>/g, (list) => divideList(list, points))
    : text;
}

export function divideColladaPolygons(bytes: Bytes): Bytes {
  const text = readText(bytes);
  const divided = text.replace(/<mesh>[\s\S]*?<\/mesh>/g, divideMesh);
  // Without a change the original bytes go back, not a new encoding of them.
  return divided === text ? bytes : new TextEncoder().encode(divided);
}
