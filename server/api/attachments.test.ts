import { randomBytes } from 'node:crypto';
import http from 'node:http';
import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

const PART_SIZE = 100_000;
const CONTENT = randomBytes(2.5 * PART_SIZE);

let server: TestServer;
let anna: ApiUser;
let boris: ApiUser;
let stranger: ApiUser;
let chatId: string;
beforeAll(async () => {
  server = await startServer({ switches: { singleLimit: PART_SIZE, partSize: PART_SIZE } });
  [anna, boris, stranger] = [await signIn(server), await signIn(server), await signIn(server)];
  chatId = await openChat(anna, boris);
});
afterAll(() => server.close());
beforeEach(() => server.control('POST', '/clock', { reset: true }));

async function openChat(user: ApiUser, other: ApiUser): Promise<string> {
  const { body } = await user.call('POST', '/conversations/direct', { userId: other.id });
  return body.conversation.id;
}
async function callAttachmentApi(user: ApiUser, method: string, path: string, body?: object) {
  const response = await user.call(method, `/attachments/${path}`, body);
  expect(response.status, `${method} ${path}: ${response.body?.message}`).toBeLessThan(300);
  return response.body;
}
const getHttpStatus = async (user: ApiUser, method: string, path: string, body?: object) =>
  (await user.call(method, `/attachments/${path}`, body)).status;
const openUpload = async (size: number) =>
  (await anna.call('POST', `/conversations/${chatId}/attachments`, { size })).body;
const put = (url: string, body: string | Buffer<ArrayBuffer>, headers: Record<string, string> = {}) =>
  fetch(url, { method: 'PUT', body, headers });
const putRange = (url: string, from: number, to: number, total = CONTENT.length) =>
  put(url, CONTENT.subarray(from, to), { 'Content-Range': `bytes ${from}-${to - 1}/${total}` });
async function uploadFile(content: Buffer<ArrayBuffer>): Promise<string> {
  const { attachmentId } = await openUpload(content.length);
  const { url } = await callAttachmentApi(anna, 'GET', `${attachmentId}/stream-upload`);
  expect((await put(url, content)).status).toBe(204);
  await callAttachmentApi(anna, 'POST', `${attachmentId}/complete`);
  return attachmentId;
}
async function download(user: ApiUser, id: string, range?: string) {
  const { url } = await callAttachmentApi(user, 'GET', `${id}/download-url`);
  const response = await fetch(url, { headers: range ? { Range: range } : {} });
  return { response, bytes: Buffer.from(await response.arrayBuffer()) };
}

test('an upload resumes where the connection broke, in parts and as a stream', async () => {
  const { attachmentId: id, ...session } = await openUpload(CONTENT.length);
  expect(session).toEqual({ uploadKind: 'MULTIPART', partSize: PART_SIZE, partCount: 3 });
  const { urls } = await callAttachmentApi(anna, 'GET', `${id}/part-urls?from=2&to=3`);
  expect((await put(urls[0].url, randomBytes(PART_SIZE))).status).toBe(204);
  expect((await put(urls[0].url, CONTENT.subarray(PART_SIZE, 2 * PART_SIZE))).status).toBe(204);

  const { url, ...kind } = await callAttachmentApi(anna, 'GET', `${id}/stream-upload`);
  expect(kind).toEqual({ uploadKind: 'MULTIPART', partSize: PART_SIZE });
  const getUploadOffset = async () =>
    Number((await fetch(url, { method: 'HEAD' })).headers.get('upload-offset'));
  expect(await getUploadOffset()).toBe(0);
  const headers = { 'Content-Range': `bytes 0-${PART_SIZE - 1}/${CONTENT.length}` };
  const interruptedUpload = http.request(url, { method: 'PUT', headers }).on('error', () => {});
  interruptedUpload.write(CONTENT.subarray(0, 5000));
  await expect.poll(getUploadOffset).toBe(5000);
  interruptedUpload.destroy();
  expect(await callAttachmentApi(anna, 'GET', `${id}/status`)).toMatchObject({
    status: 'OPEN',
    uploadedParts: [{ partNumber: 2 }],
  });
  expect(await getHttpStatus(anna, 'POST', `${id}/complete`)).toBe(400);

  const uploads = [
    putRange(url, 2 * PART_SIZE, CONTENT.length),
    putRange(url, await getUploadOffset(), PART_SIZE),
  ];
  expect((await Promise.all(uploads)).map(({ status }) => status)).toEqual([204, 204]);
  expect(await getUploadOffset()).toBe(CONTENT.length);
  expect(await getHttpStatus(boris, 'GET', `${id}/download-url`)).toBe(404);
  // Clients repeat this request if its response got lost.
  for (const _attempt of [1, 2]) await callAttachmentApi(anna, 'POST', `${id}/complete`);
  expect((await download(boris, id)).bytes.equals(CONTENT)).toBe(true);
  expect((await putRange(url, 0, PART_SIZE)).status).toBe(409);
});

test.each([
  ['bytes=1000-1999', 206, 'bytes 1000-1999/250000', 1000],
  ['bytes=249990-', 206, 'bytes 249990-249999/250000', 10],
  ['bytes=249990-900000', 206, 'bytes 249990-249999/250000', 10],
  ['bytes=250000-', 416, 'bytes */250000', 0],
  [undefined, 200, null, 250_000],
])('a download whose Range header is %s returns %d', async (range, status, contentRange, length) => {
  const { response, bytes } = await download(boris, await uploadFile(CONTENT), range);
  expect([response.status, response.headers.get('content-range'), bytes.length]).toEqual([
    status,
    contentRange,
    length,
  ]);
  const from = Number(range?.match(/\d+/)?.[0] ?? 0);
  expect(bytes.equals(CONTENT.subarray(from, from + length))).toBe(true);
});

test('bytes outside the announced range and files above the size limit are rejected', async () => {
  const { attachmentId: id } = await openUpload(CONTENT.length);
  const { urls } = await callAttachmentApi(anna, 'GET', `${id}/part-urls?from=1&to=3`);
  const { url } = await callAttachmentApi(anna, 'GET', `${id}/stream-upload`);
  const responses = [
    await put(urls[0].url, CONTENT.subarray(0, PART_SIZE + 1)), // longer than its part
    await put(urls[1].url, CONTENT.subarray(0, PART_SIZE - 1)), // shorter than its part
    await putRange(urls[2].url, 0, PART_SIZE), // belongs to another part
    await putRange(url, 0, PART_SIZE, CONTENT.length + 1), // wrong file size
    // Past the end.
    await put(url, CONTENT.subarray(0, 10), { 'Content-Range': 'bytes 249995-250004/250000' }),
  ];
  expect(responses.map(({ status }) => status)).toEqual([400, 400, 400, 400, 400]);
  expect((await callAttachmentApi(anna, 'GET', `${id}/status`)).uploadedParts).toEqual([]);
  expect((await anna.call('POST', `/conversations/${chatId}/attachments`, { size: 2 ** 33 })).status).toBe(
    413,
  );
});

test('an empty file needs no upload, and a file above the limit for JSON bodies can be uploaded in one piece', async () => {
  const { attachmentId, singleUploadUrl } = await openUpload(0);
  await callAttachmentApi(anna, 'POST', `${attachmentId}/complete`);
  expect((await download(boris, attachmentId)).response.status).toBe(200);
  expect((await put(singleUploadUrl, '')).status).toBe(409);
  const large = Buffer.alloc(25 * 1024 * 1024, CONTENT);
  expect((await download(boris, await uploadFile(large))).bytes.equals(large)).toBe(true);
});

test('strangers can access neither the file nor its upload, and a URL works only for its file and purpose, for a day', async () => {
  const id = await uploadFile(CONTENT);
  expect(await getHttpStatus(stranger, 'GET', `${id}/download-url`)).toBe(404);
  // 404 would mean that this server has no streaming at all.
  expect(await getHttpStatus(stranger, 'GET', `${id}/stream-download`)).toBe(403);
  expect(await getHttpStatus(stranger, 'DELETE', id)).toBe(404);
  expect(await getHttpStatus(boris, 'DELETE', id)).toBe(403);
  expect(await getHttpStatus(boris, 'GET', `${id}/status`)).toBe(404);
  const path = `/conversations/${chatId}/attachments`;
  expect((await stranger.call('POST', path, { size: 1 })).status).toBe(404);

  const { url } = await callAttachmentApi(boris, 'GET', `${id}/stream-download`);
  const other = await uploadFile(randomBytes(10));
  const origin = { Origin: 'https://anywhere.example' };
  expect((await fetch(url, { headers: origin })).headers.get('access-control-allow-origin')).toBe('*');
  const preflight = { ...origin, 'Access-Control-Request-Method': 'PUT' };
  const allowed = (await fetch(url, { method: 'OPTIONS', headers: preflight })).headers;
  expect(allowed.get('access-control-allow-origin')).toBe('*');
  expect((await put(url, 'x', { 'Content-Type': 'odd' })).status).toBe(403);
  expect((await fetch(url.replace(id, other))).status).toBe(403);
  await server.control('POST', '/clock', { advanceMs: 25 * 60 * 60_000 });
  expect((await fetch(url)).status).toBe(403);
});

test('a copy for another chat outlives the original, and the bytes are deleted with the last copy', async () => {
  const id = await uploadFile(CONTENT);
  const targetConversationId = await openChat(boris, stranger);
  const copy = await callAttachmentApi(boris, 'POST', `${id}/forward`, { targetConversationId });
  expect(copy).toEqual({ attachmentId: expect.not.stringMatching(id), size: CONTENT.length });
  expect(await getHttpStatus(anna, 'POST', `${id}/forward`, { targetConversationId })).toBe(404);
  await callAttachmentApi(anna, 'DELETE', id);
  expect(await getHttpStatus(boris, 'GET', `${id}/download-url`)).toBe(404);

  await server.control('POST', `/attachments/${copy.attachmentId}/damage`, { offset: 7 });
  const { bytes } = await download(stranger, copy.attachmentId);
  expect([...bytes.entries()].filter(([index, byte]) => byte !== CONTENT[index])).toHaveLength(1);
  await callAttachmentApi(boris, 'DELETE', copy.attachmentId);
  await expect(server.core.files.open(id)).rejects.toThrow('ENOENT');
});

test('unfinished uploads are deleted after a week, complete files are kept', async () => {
  const [complete, { attachmentId: unfinished }] = [await uploadFile(CONTENT), await openUpload(5)];
  const { attachmentId: aborted } = await openUpload(5);
  await callAttachmentApi(anna, 'POST', `${aborted}/abort`);
  expect(await callAttachmentApi(anna, 'GET', `${aborted}/status`)).toMatchObject({ status: 'ABORTED' });
  expect(await getHttpStatus(anna, 'POST', `${complete}/abort`)).toBe(409);
  await server.control('POST', '/clock', { advanceMs: 8 * 24 * 60 * 60_000 });
  await anna.refresh();
  for (const id of [unfinished, aborted]) expect(await getHttpStatus(anna, 'GET', `${id}/status`)).toBe(404);
  expect(await callAttachmentApi(anna, 'GET', `${complete}/status`)).toMatchObject({ status: 'COMPLETED' });
});

test('a transcript is encrypted with the key of its voice message, or reported as failed', async () => {
  const [id, key] = [await uploadFile(CONTENT), randomBytes(32)];
  const request = { keyB64: key.toString('base64') };
  const listTranscribed = async (user: ApiUser) =>
    (await callAttachmentApi(user, 'POST', 'transcriptions/status', { attachmentIds: [id, 'x'] })).done;
  await boris.connect();
  await server.control('PATCH', '/switches', { transcription: 'failed' });
  expect(await callAttachmentApi(boris, 'POST', `${id}/transcription`, request)).toMatchObject({
    status: 'pending',
  });
  expect(await boris.nextEvent('attachment.transcribed')).toEqual({ attachmentId: id });
  expect(await callAttachmentApi(boris, 'GET', `${id}/transcription`)).toEqual({
    attachmentId: id,
    status: 'failed',
  });

  await server.control('PATCH', '/switches', { transcription: 'done' });
  await callAttachmentApi(boris, 'POST', `${id}/transcription`, request);
  await boris.nextEvent('attachment.transcribed');
  const { status, textCiphertext } = await callAttachmentApi(anna, 'POST', `${id}/transcription`, request);
  const encrypted = Buffer.from(textCiphertext, 'base64');
  const text = xchacha20poly1305(key, encrypted.subarray(0, 24)).decrypt(encrypted.subarray(24));
  expect([status, Buffer.from(text).toString()]).toEqual(['done', expect.stringContaining('расшифровка')]);
  expect([await listTranscribed(anna), await listTranscribed(stranger)]).toEqual([[id], []]);
});
