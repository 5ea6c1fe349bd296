/**
 * Mixes the contents word by word into four 32-bit states that together are the fingerprint. Each
 * state also takes in the one before it, so the order of the words counts. What is left after the
 * last group of four goes through all the states.
 */
const SPREAD = 0x85ebca77;
const STIR = 0x9e3779b1;

function stir(state: number, word: number): number {
  const sum = (state + Math.imul(word, SPREAD)) | 0;
  // A product carries bits only upward; the turn by 13 brings the high ones down again.
  return Math.imul((sum << 13) | (sum >>> 19), STIR);
}

/** 128 bits that tell contents apart without keeping them. Reading is far quicker than a copy, which needs memory. */
export function fingerprintOf({ buffer, byteOffset, byteLength }: ArrayBufferView): string {
  const wholeWords = byteLength - (byteLength % 4);
  // An Int32Array can't begin at an offset such as 1, so those bytes are copied.
  const words =
    byteOffset % 4 === 0
      ? new Int32Array(buffer, byteOffset, wholeWords / 4)
      : new Int32Array(buffer.slice(byteOffset, byteOffset + wholeWords));
  const lastBytes = new Uint8Array(buffer, byteOffset + wholeWords, byteLength - wholeWords);
  // At most three words and three bytes: 10 bytes leave two of each.
  const left = [...words.subarray(words.length - (words.length % 4)), ...lastBytes];
  let [a, b, c, d] = [1, 2, 3, byteLength];
  for (let at = 0; at + 3 < words.length; at += 4) {
    a = stir(a, words[at]);
    b = stir(b, words[at + 1] ^ a);
    c = stir(c, words[at + 2] ^ b);
    d = stir(d, words[at + 3] ^ c);
  }
  for (const value of left) {
    a = stir(a, value);
    b = stir(b, a);
    c = stir(c, b);
    d = stir(d, c);
  }
  return [a, b, c, d].join();
}
