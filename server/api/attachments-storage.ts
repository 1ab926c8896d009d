/**
 * URLs at which the bytes of files are read and written. Anyone with a URL may use it until it expires: its
 * last part signs the rest.
 */
import { createHmac } from 'node:crypto';
import type { Readable } from 'node:stream';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { isSameSecret } from '../core/login-key.ts';
import { defineRoutes, FileResponse } from '../core/routes.ts';
import {
  type Attachment,
  addHeldRange,
  findAttachment,
  heldRanges,
  type Range,
  removeHeldRange,
} from './attachments-store.ts';

type Purpose = 'upload' | 'download';

const ADDRESS_MS = 24 * 60 * 60_000;
/** Bytes read from disk at a time; the default of 64 KiB takes twice as long. */
const READ_BYTES = 1024 * 1024;

export const storageRoutes = defineRoutes((api) => {
  api.head(
    '/storage/:key',
    ({ core, params }) => {
      const { attachment } = openAddress(core, 'upload', params.key);
      const [first] = heldRanges(attachment);
      return answerBytes('', { 'Upload-Offset': first?.[0] === 0 ? first[1] : 0 });
    },
    { isPlain: true },
  );

  api.put(
    '/storage/:key',
    async ({ core, params, headers, content }) => {
      const { attachment, range } = openAddress(core, 'upload', params.key);
      const sent = headers['content-range'];
      await receive(core, attachment, sent ? readSentRange(sent, range, attachment.size) : range, content);
      return undefined;
    },
    { isPlain: true },
  );

  api.get(
    '/storage/:key',
    async ({ core, params, headers }) => {
      const { attachment } = openAddress(core, 'download', params.key);
      const { size } = attachment;
      const wanted = readWantedRange(headers.range, size);
      if (wanted && wanted[0] >= wanted[1]) {
        return answerBytes('', { 'Content-Range': `bytes */${size}` }, 416);
      }
      const [from, to] = wanted ?? [0, size];
      if (from === to) return answerBytes('');
      const file = await core.files.open(attachment.fileId);
      const bytes = file.createReadStream({ start: from, end: to - 1, highWaterMark: READ_BYTES });
      const length = { 'Content-Length': to - from };
      if (!wanted) return answerBytes(bytes, length);
      return answerBytes(bytes, { ...length, 'Content-Range': `bytes ${from}-${to - 1}/${size}` }, 206);
    },
    { isPlain: true },
  );
});

/** Returns a URL that accepts only bytes of this range. */
export function uploadUrl(core: Core, { id, size }: Attachment, range: Range = [0, size]) {
  return makeAddress(core, 'upload', id, range);
}

export function downloadUrl(core: Core, { id, size }: Attachment) {
  return makeAddress(core, 'download', id, [0, size]);
}

function makeAddress(core: Core, purpose: Purpose, id: string, [from, to]: Range) {
  const content = [purpose, id, from, to, core.clock.now() + ADDRESS_MS].join('.');
  return `${core.apiUrl()}/storage/${content}.${sign(core, content)}`;
}

function openAddress(core: Core, wanted: Purpose, key: string): { attachment: Attachment; range: Range } {
  const [purpose, id, from, to, until, signature] = key.split('.');
  const content = [purpose, id, from, to, until].join('.');
  const isSigned = signature !== undefined && isSameSecret(signature, sign(core, content));
  if (!isSigned || purpose !== wanted || Number(until) <= core.clock.now()) {
    throw fail(403, 'this address is not valid');
  }
  const attachment = findAttachment(core, id ?? '');
  if (!attachment) throw fail(404, 'no such file');
  return { attachment, range: [Number(from), Number(to)] };
}

function sign(core: Core, content: string) {
  return createHmac('sha256', core.secrets.storage).update(content).digest('base64url');
}

function answerBytes(
  content: string | Readable,
  headers: Record<string, string | number> = {},
  status = 200,
) {
  const usual = { 'Accept-Ranges': 'bytes', 'Cache-Control': 'private' };
  return new FileResponse('application/octet-stream', content, { status, headers: { ...usual, ...headers } });
}

function readSentRange(header: string, [from, to]: Range, size: number): Range {
  const [first, last, total] =
    header
      .match(/^bytes (\d+)-(\d+)\/(\d+)$/)
      ?.slice(1)
      .map(Number) ?? [];
  if (first === undefined || last === undefined || first > last) throw fail(400, 'bad Content-Range');
  if (total !== size || first < from || last >= to) throw fail(400, 'these bytes are not part of the file');
  return [first, last + 1];
}

/** Returns undefined for the whole file, and an empty range if there are no such bytes. */
function readWantedRange(header: string | undefined, size: number): Range | undefined {
  const [, first, last] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (first === undefined || last === undefined) return undefined;
  if (first === '') return [Math.max(0, size - Number(last)), size];
  return [Number(first), last === '' ? size : Math.min(Number(last) + 1, size)];
}

/** Keeps what arrived before the connection broke, but nothing of a body with the wrong length. */
async function receive(core: Core, { id, fileId }: Attachment, range: Range, content: Readable) {
  removeHeldRange(core, id, range);
  const file = await core.files.open(fileId);
  let [position, end] = range;
  try {
    for await (const bytes of content.iterator({ destroyOnReturn: false })) {
      if (position + bytes.length > end) throw fail(400, 'more bytes than announced');
      const { bytesWritten } = await file.write(bytes, 0, bytes.length, position);
      addHeldRange(core, id, [position, position + bytesWritten]);
      position += bytesWritten;
    }
    if (position < end) throw fail(400, 'fewer bytes than announced');
  } catch (error) {
    if (content.readableAborted) throw fail(400, 'the line broke');
    removeHeldRange(core, id, range);
    throw error;
  } finally {
    await file.close();
  }
}
