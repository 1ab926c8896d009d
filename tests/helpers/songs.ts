import { sendMessagesAs } from '../browser/control.ts';
import { type FileDescription, sendEncryptedFile, uploadEncryptedFile } from './encrypted-files.ts';

const BYTES_PER_SECOND = 176_400;
const HEADER_BYTES = 44;

/** Returns the header of a WAV file with this many bytes of sound. */
function createWavHeader(length: number) {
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

/**
 * Returns the size of a silent WAV file and a function that reads a part of it, so it can be of any length.
 */
function createSilence(seconds: number) {
  const header = createWavHeader(seconds * BYTES_PER_SECOND);
  const read = (start: number, length: number) => {
    const chunk = Buffer.alloc(length);
    if (start === 0) header.copy(chunk);
    return chunk;
  };
  return [header.length + seconds * BYTES_PER_SECOND, read] as const;
}

export function sendSong(
  pageUrl: string | undefined,
  username: string,
  userId: string,
  { name, seconds }: { name: string; seconds: number },
) {
  const description: FileDescription = { name, mime: 'audio/wav', kind: 'audio' };
  return sendEncryptedFile(pageUrl, username, userId, description, ...createSilence(seconds));
}

export async function sendVoice(
  pageUrl: string | undefined,
  username: string,
  chatId: string,
  seconds: number,
  target: { threadId?: string },
) {
  const description: FileDescription = {
    name: 'voice.wav',
    mime: 'audio/wav',
    kind: 'audio',
    waveform: [0.5],
  };
  const text = await uploadEncryptedFile(
    pageUrl,
    username,
    chatId,
    '',
    description,
    ...createSilence(seconds),
  );
  await sendMessagesAs(pageUrl, username, chatId, [text], target);
}
