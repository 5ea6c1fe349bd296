export interface Surface {
  vertices: Float64Array;
  /** Three vertices for each triangle. */
  faces: Int32Array;
}

const ROWS_PER_PIECE = 10_000;

/** Rows of three numbers; joined in pieces, since millions of short texts at once fill the memory. */
function writeRows(numbers: Float64Array | Int32Array, start: string): string {
  const pieces: string[] = [];
  for (let from = 0; from < numbers.length; from += ROWS_PER_PIECE * 3) {
    let piece = '';
    for (let at = from; at < Math.min(numbers.length, from + ROWS_PER_PIECE * 3); at += 3) {
      piece += `${start}${numbers[at]} ${numbers[at + 1]} ${numbers[at + 2]}\n`;
    }
    pieces.push(piece);
  }
  return pieces.join('');
}

export const writeOff = ({ vertices, faces }: Surface): string =>
  `OFF\n${vertices.length / 3} ${faces.length / 3} 0\n\n${writeRows(vertices, '')}${writeRows(faces, '3 ')}`;

/** Reads number after number without cutting the text into lines, which may be millions. */
export function readOff(text: string): Surface {
  let at = text.indexOf('\n') + 1;
  const readNumber = (): number => {
    while (text.charCodeAt(at) <= 32) at++;
    const start = at;
    while (text.charCodeAt(at) > 32) at++;
    if (at === start) throw new Error('The text of the surface ends too early.');
    return Number(text.slice(start, at));
  };
  const [vertexAmount, faceAmount] = [readNumber(), readNumber()];
  readNumber();
  const vertices = Float64Array.from({ length: vertexAmount * 3 }, readNumber);
  const faces = new Int32Array(faceAmount * 3);
  for (let corner = 0; corner < faces.length; corner++) {
    if (corner % 3 === 0) readNumber();
    faces[corner] = readNumber();
  }
  return { vertices, faces };
}
