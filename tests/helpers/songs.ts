import { randomBytes } from 'node:crypto';
import { RECORD_BYTES, sealFile } from '../../server/demo/seal-file.ts';
import { act, say } from '../browser/control.ts';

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

/** Somebody sends a song to another person, sealed as the app would. Never more than a record of it is in memory. */
export async function sendSong(
  pageUrl: string | undefined,
  as: string,
  userId: string,
  { name, seconds }: { name: string; seconds: number },
) {
  const ask = <Answer>(path: string, body: object) => act<Answer>(pageUrl, as, 'POST', path, body);
  const { conversation } = await ask<{ conversation: { id: string } }>('/conversations/direct', { userId });
  const header = soundHeader(seconds * BYTES_PER_SECOND);
  const plainSize = header.length + seconds * BYTES_PER_SECOND;
  const records = Math.ceil(plainSize / RECORD_BYTES);
  const size = plainSize + records * 44;
  const { attachmentId } = await ask<{ attachmentId: string }>(
    `/conversations/${conversation.id}/attachments`,
    { size },
  );
  const upload = `/attachments/${attachmentId}/stream-upload`;
  const { url } = await act<{ url: string }>(pageUrl, as, 'GET', upload);

  const key = randomBytes(32);
  let sent = 0;
  for (let index = 0; index < records; index++) {
    const plain = Buffer.alloc(Math.min(RECORD_BYTES, plainSize - index * RECORD_BYTES));
    if (index === 0) header.copy(plain);
    const body = sealFile(plain, key, index);
    const headers = { 'Content-Range': `bytes ${sent}-${sent + body.length - 1}/${size}` };
    const { status } = await fetch(url, { method: 'PUT', headers, body });
    if (status >= 300) throw new Error(`sending a song: ${status}`);
    sent += body.length;
  }
  await ask(`/attachments/${attachmentId}/complete`, {});
  const keyB64 = key.toString('base64');
  const file = { attachmentId, keyB64, name, mime: 'audio/wav', kind: 'audio', size, plainSize };
  await say(pageUrl, as, conversation.id, [` ATT1 ${JSON.stringify({ c: '', a: [file] })}`]);
}
