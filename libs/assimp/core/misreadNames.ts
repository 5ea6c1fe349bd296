/** Older programs write names in the letters of their system, of which each group of languages has its own. */
const ALPHABETS = [1252, 1250, 1251, 1253, 1254, 1255, 1256, 1257].map((page) => `windows-${page}`);
const EAST_ASIAN = ['gbk', 'big5', 'shift_jis', 'euc-kr'];

type Code = readonly number[];

const range = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => from + at);
const SINGLE_BYTES: readonly Code[] = range(0x80, 0x100).map((byte) => [byte]);

/** The bytes of each letter, found by reading all that there are: browsers can't write these encodings. */
function listLetters(encodings: readonly string[], codes: readonly Code[]): Map<string, Code>[] {
  const lines = Uint8Array.from(codes.flatMap((code) => [...code, 0x0a]));
  return encodings.map((encoding) => {
    const letters = new TextDecoder(encoding).decode(lines).split('\n');
    return new Map(codes.map((code, at) => [letters[at], code]));
  });
}

function listAllLetters(): Map<string, Code>[] {
  const pairs = SINGLE_BYTES.flatMap(([first]) => range(0x40, 0x100).map((second) => [first, second]));
  const eastAsian = listLetters(EAST_ASIAN, [...SINGLE_BYTES, ...pairs]);
  // They have Greek and Russian letters too, but whoever speaks these has them in one byte.
  for (const letters of eastAsian) for (const letter of letters.keys()) if (letter < '\u2E80') letters.delete(letter);
  return [...listLetters(ALPHABETS, SINGLE_BYTES), ...eastAsian];
}

let knownLetters: Map<string, Code>[] | undefined;

/** How the name of a file may look in a model of an older program, when its bytes are taken for UTF-8. */
export function listMisreadings(name: string): string[] {
  knownLetters ??= listAllLetters();
  return knownLetters.flatMap((letters) => {
    const codes = [...name].map((letter) => (letter < '\x80' ? [letter.charCodeAt(0)] : letters.get(letter)));
    if (codes.includes(undefined)) return [];
    return new TextDecoder().decode(Uint8Array.from(codes.flatMap((code) => code ?? [])));
  });
}
