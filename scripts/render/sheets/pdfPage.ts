const POINTS_PER_MILLIMETRE = 72 / 25.4;

/** Grey pixels, packed row by row. */
export interface PackedPicture {
  width: number;
  height: number;
  data: Uint8Array<ArrayBuffer>;
}

/** A file with one page of that size, in millimetres, which the picture fills. */
export function writePdfPage(pageWidth: number, pageHeight: number, picture: PackedPicture): Blob {
  const encoder = new TextEncoder();
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  const places: number[] = [];
  let length = 0;
  const put = (piece: string | Uint8Array<ArrayBuffer>) => {
    const bytes = typeof piece === 'string' ? encoder.encode(piece) : piece;
    pieces.push(bytes);
    length += bytes.length;
  };
  const putObject = (entries: string, stream?: Uint8Array<ArrayBuffer>) => {
    places.push(length);
    put(`${places.length} 0 obj\n<<${entries}${stream ? `/Length ${stream.length}` : ''}>>\n`);
    if (stream) for (const piece of ['stream\n', stream, '\nendstream\n']) put(piece);
    put('endobj\n');
  };
  const [across, down] = [pageWidth, pageHeight].map((side) => (side * POINTS_PER_MILLIMETRE).toFixed(2));
  const { width, height, data } = picture;
  const look = `/Width ${width}/Height ${height}/ColorSpace/DeviceGray/BitsPerComponent 8/Filter/FlateDecode`;
  put('%PDF-1.4\n');
  putObject('/Type/Catalog/Pages 2 0 R');
  putObject('/Type/Pages/Kids[3 0 R]/Count 1');
  putObject(
    `/Type/Page/Parent 2 0 R/MediaBox[0 0 ${across} ${down}]/Resources<</XObject<</Sheet 4 0 R>>>>/Contents 5 0 R`,
  );
  putObject(`/Type/XObject/Subtype/Image${look}`, data);
  putObject('', encoder.encode(`${across} 0 0 ${down} 0 0 cm /Sheet Do`));
  const tableAt = length;
  const rows = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`);
  put(`xref\n0 ${places.length + 1}\n0000000000 65535 f \n${rows.join('')}`);
  put(`trailer\n<</Size ${places.length + 1}/Root 1 0 R>>\nstartxref\n${tableAt}\n%%EOF\n`);
  return new Blob(pieces, { type: 'application/pdf' });
}
