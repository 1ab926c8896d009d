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
  addReceivedRange,
  findAttachment,
  getReceivedRanges,
  type Range,
  removeReceivedRange,
} from './attachments-store.ts';

type Purpose = 'upload' | 'download';

const URL_VALID_MS = 24 * 60 * 60_000;
/** Bytes read from disk at a time; the default of 64 KiB takes twice as long. */
const READ_BYTES = 1024 * 1024;

export const storageRoutes = defineRoutes((api) => {
  api.head(
    '/storage/:key',
    ({ core, params }) => {
      const { attachment } = verifyStorageKey(core, 'upload', params.key);
      // Clients resume at the first missing byte.
      const [from, to] = getReceivedRanges(attachment)[0] ?? [0, 0];
      return createFileResponse('', { 'Upload-Offset': from === 0 ? to : 0 });
    },
    { isPlain: true },
  );

  api.put(
    '/storage/:key',
    async ({ core, params, headers, content }) => {
      const { attachment, range } = verifyStorageKey(core, 'upload', params.key);
      const contentRange = headers['content-range'];
      await receiveBytes(
        core,
        attachment,
        contentRange ? parseContentRange(contentRange, range, attachment.size) : range,
        content,
      );
      return undefined;
    },
    { isPlain: true },
  );

  api.get(
    '/storage/:key',
    async ({ core, params, headers }) => {
      const { attachment } = verifyStorageKey(core, 'download', params.key);
      const { size } = attachment;
      const requestedRange = parseRangeHeader(headers.range, size);
      const [from, to] = requestedRange ?? [0, size];
      if (requestedRange && from >= to) {
        return createFileResponse('', { 'Content-Range': `bytes */${size}` }, 416);
      }
      const isEmptyFile = from === to;
      if (isEmptyFile) return createFileResponse('');
      const file = await core.files.open(attachment.fileId);
      const bytes = file.createReadStream({ start: from, end: to - 1, highWaterMark: READ_BYTES });
      const length = { 'Content-Length': to - from };
      if (!requestedRange) return createFileResponse(bytes, length);
      return createFileResponse(
        bytes,
        { ...length, 'Content-Range': `bytes ${from}-${to - 1}/${size}` },
        206,
      );
    },
    { isPlain: true },
  );
});

/** Returns a URL that accepts only bytes of this range. */
export function createUploadUrl(core: Core, { id, size }: Attachment, range: Range = [0, size]) {
  return createSignedUrl(core, 'upload', id, range);
}

export function createDownloadUrl(core: Core, { id, size }: Attachment) {
  return createSignedUrl(core, 'download', id, [0, size]);
}

function createSignedUrl(core: Core, purpose: Purpose, id: string, [from, to]: Range) {
  const content = [purpose, id, from, to, core.clock.now() + URL_VALID_MS].join('.');
  return `${core.apiUrl()}/storage/${content}.${sign(core, content)}`;
}

/** Returns the file and the range that a signed URL gives access to. */
function verifyStorageKey(
  core: Core,
  expectedPurpose: Purpose,
  key: string,
): { attachment: Attachment; range: Range } {
  const [purpose, id, from, to, expiresAt, signature] = key.split('.');
  const content = [purpose, id, from, to, expiresAt].join('.');
  const isSigned = signature !== undefined && isSameSecret(signature, sign(core, content));
  if (!isSigned || purpose !== expectedPurpose || Number(expiresAt) <= core.clock.now()) {
    throw fail(403, 'invalid or expired URL');
  }
  const attachment = findAttachment(core, id ?? '');
  if (!attachment) throw fail(404, 'no such file');
  return { attachment, range: [Number(from), Number(to)] };
}

function sign(core: Core, content: string) {
  return createHmac('sha256', core.secrets.storage).update(content).digest('base64url');
}

function createFileResponse(
  content: string | Readable,
  headers: Record<string, string | number> = {},
  status = 200,
) {
  const defaultHeaders = { 'Accept-Ranges': 'bytes', 'Cache-Control': 'private' };
  return new FileResponse('application/octet-stream', content, {
    status,
    headers: { ...defaultHeaders, ...headers },
  });
}

/** Throws unless the bytes are within the range that the URL accepts. */
function parseContentRange(header: string, [acceptedFrom, acceptedTo]: Range, size: number): Range {
  const [first, last, total] =
    header
      .match(/^bytes (\d+)-(\d+)\/(\d+)$/)
      ?.slice(1)
      .map(Number) ?? [];
  if (first === undefined || last === undefined || first > last) throw fail(400, 'bad Content-Range');
  if (total !== size || first < acceptedFrom || last >= acceptedTo) {
    throw fail(400, 'these bytes are not part of the file');
  }
  return [first, last + 1];
}

/** Returns undefined for the whole file, and an empty range if there are no such bytes. */
function parseRangeHeader(header: string | undefined, size: number): Range | undefined {
  const [, first, last] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (first === undefined || last === undefined) return undefined;
  if (first === '') return [Math.max(0, size - Number(last)), size];
  return [Number(first), last === '' ? size : Math.min(Number(last) + 1, size)];
}

/** Keeps what arrived before the connection broke, but nothing of a body with the wrong length. */
async function receiveBytes(core: Core, { id, fileId }: Attachment, range: Range, content: Readable) {
  removeReceivedRange(core, id, range);
  const file = await core.files.open(fileId);
  let [position, end] = range;
  try {
    // Destroying the request would close the connection before the client gets an error response.
    for await (const bytes of content.iterator({ destroyOnReturn: false })) {
      if (position + bytes.length > end) throw fail(400, 'more bytes than announced');
      const { bytesWritten } = await file.write(bytes, 0, bytes.length, position);
      addReceivedRange(core, id, [position, position + bytesWritten]);
      position += bytesWritten;
    }
    if (position < end) throw fail(400, 'fewer bytes than announced');
  } catch (error) {
    if (content.readableAborted) throw fail(400, 'the connection broke');
    removeReceivedRange(core, id, range);
    throw error;
  } finally {
    await file.close();
  }
}
