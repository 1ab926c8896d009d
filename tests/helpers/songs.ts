import { type FileLook, sendSealedFile } from './sealed-files.ts';

const BYTES_PER_SECOND = 176_400;
const HEADER_BYTES = 44;

/** The beginning of a sound file; the rest of this one is silence. */
function soundHeader(length: number) {
  const header = Buffer.from('RIFF    WAVEfmt '.padEnd(HEADER_BYTES, '\0'));
  header.writeUInt32LE(HEADER_BYTES - 8 + length, 4);
  const [format, channels, rate, frameBytes, sampleBits] = [1, 2, 44_100, 4, 16];
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(format, 20);
  header.writeUInt16LE(channels, 22);
  header.writeUInt32LE(rate, 24);
  header.writeUInt32LE(BYTES_PER_SECOND, 28);
  header.writeUInt16LE(frameBytes, 32);
  header.writeUInt16LE(sampleBits, 34);
  header.write('data', 36);
  header.writeUInt32LE(length, 40);
  return header;
}

/** A song of any length, of which no more than a piece is ever in memory. */
export function sendSong(
  pageUrl: string | undefined,
  as: string,
  userId: string,
  { name, seconds }: { name: string; seconds: number },
) {
  const header = soundHeader(seconds * BYTES_PER_SECOND);
  const plainSize = header.length + seconds * BYTES_PER_SECOND;
  const look: FileLook = { name, mime: 'audio/wav', kind: 'audio' };
  return sendSealedFile(pageUrl, as, userId, look, plainSize, (start, length) => {
    const piece = Buffer.alloc(length);
    if (start === 0) header.copy(piece);
    return piece;
  });
}
