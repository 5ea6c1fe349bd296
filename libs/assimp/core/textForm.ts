import type { Bytes } from '../../native/messages';

/** By the mark at the beginning, followed by a plain character. */
function findWideForm([first, second, third, fourth]: Bytes): string | undefined {
  if (first === 0xff && second === 0xfe && third !== 0 && fourth === 0) return 'utf-16le';
  return first === 0xfe && second === 0xff && third === 0 && fourth !== 0 ? 'utf-16be' : undefined;
}

const hasMark = ([first, second, third]: Bytes) => first === 0xef && second === 0xbb && third === 0xbf;

/** A text in the form that all readers know, without the mark at its beginning; everything else as it is. */
export function narrowText(bytes: Bytes): Bytes {
  if (hasMark(bytes)) return bytes.slice(3);
  const form = findWideForm(bytes);
  return form ? new TextEncoder().encode(new TextDecoder(form).decode(bytes)) : bytes;
}

const CHARACTERS_AT_ONCE = 8192;

/** One character for each byte, whatever letters those stand for: `bytesOfText` gives the same bytes again. */
export function textOfBytes(bytes: Uint8Array): string {
  const parts: string[] = [];
  for (let at = 0; at < bytes.length; at += CHARACTERS_AT_ONCE)
    parts.push(String.fromCharCode(...bytes.subarray(at, at + CHARACTERS_AT_ONCE)));
  return parts.join('');
}

export function bytesOfText(text: string): Bytes {
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = text.charCodeAt(at);
  return bytes;
}

const decoder = new TextDecoder();

/**
 * Older programs write names in the letters of their system. From the first such letter on, the rest of a line or of a
 * quoted name comes as `textOfBytes` gives it.
 */
export function readText(bytes: Uint8Array): string {
  const text = decoder.decode(bytes);
  if (!text.includes('\uFFFD')) return text;
  return textOfBytes(bytes).replace(/[\x80-\xff][^\n"]*/g, (part) => {
    const read = decoder.decode(bytesOfText(part));
    return read.includes('\uFFFD') ? part : read;
  });
}
