const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const NOT_BASE64 = 255;

const sextets = new Uint8Array(256).fill(NOT_BASE64);
for (let value = 0; value < 64; value++) sextets[ALPHABET.charCodeAt(value)] = value;

const encoder = new TextEncoder();
// A text may start with a byte order mark that belongs to it.
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

export function bytesToBase64(bytes: Uint8Array): string {
  let text = '';
  for (let index = 0; index < bytes.length; index += 3) {
    const first = bytes[index]!;
    const second = bytes[index + 1];
    const third = bytes[index + 2];
    text += ALPHABET[first >> 2]! + ALPHABET[((first & 3) << 4) | ((second ?? 0) >> 4)]!;
    text += second === undefined ? '=' : ALPHABET[((second & 15) << 2) | ((third ?? 0) >> 6)]!;
    text += third === undefined ? '=' : ALPHABET[third & 63]!;
  }
  return text;
}

/** Padding is optional. Other characters are skipped: damaged input fails at decryption. */
export function base64ToBytes(text: string): Uint8Array {
  const bytes = new Uint8Array(Math.floor((text.length * 6) / 8));
  let length = 0;
  let buffer = 0;
  let bufferedBits = 0;
  for (let index = 0; index < text.length; index++) {
    const sextet = sextets[text.charCodeAt(index)] ?? NOT_BASE64;
    if (sextet === NOT_BASE64) continue;
    buffer = ((buffer << 6) | sextet) & 0xffff;
    bufferedBits += 6;
    if (bufferedBits < 8) continue;
    bufferedBits -= 8;
    bytes[length++] = buffer >> bufferedBits;
  }
  return bytes.slice(0, length);
}

/** Returns two lower-case digits per byte, the format of key ids. */
export function bytesToHex(bytes: Uint8Array): string {
  let text = '';
  for (const byte of bytes) text += byte.toString(16).padStart(2, '0');
  return text;
}

export function textToBytes(text: string): Uint8Array {
  return encoder.encode(text);
}

/** Invalid sequences become U+FFFD. */
export function bytesToText(bytes: Uint8Array): string {
  return decoder.decode(bytes);
}

export function joinBytes(...parts: Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let position = 0;
  for (const part of parts) {
    joined.set(part, position);
    position += part.length;
  }
  return joined;
}
