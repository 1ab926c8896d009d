import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { streamDownloadSize } from '@/messaging/attachments/cache';
import { startStreaming, stopStreaming } from '@/messaging/attachments/streaming';
import { signInNewUser } from '@/storage/test-fixtures';
import { encryptFile } from '../../../server/demo/encrypt-file.ts';
import { waitForTransfer } from './index';

const target = vi.hoisted(() => ({ url: '' }));
vi.mock('@/api/attachments-api', () => ({ getStreamDownload: async () => target }));

const key = new Uint8Array(32).fill(7);
const plain = new Uint8Array(12_000_000).fill(5);
const encrypted = encryptFile(plain, key);
const RECEIVED_BYTES = 1_200_000;

test('a download yields a slow connection to a player waiting for other bytes of the file, then continues', async () => {
  signInNewUser();
  const events: string[] = [];
  const storage = createServer((request, response) => {
    const [start = 0, end] = (request.headers.range?.match(/\d+/g) ?? []).map(Number);
    const write = (upTo?: number) => response.write(encrypted.subarray(start, upTo));
    response.writeHead(start > 0 ? 206 : 200);
    if (start === 0) {
      response.on('close', () => events.push('paused'));
      write(RECEIVED_BYTES); // then the connection stalls
    } else if (end) {
      // After a second without a response to the player, the download is paused.
      setTimeout(() => {
        events.push('played');
        response.end(encrypted.subarray(start, end + 1));
      }, 1300);
    } else {
      events.push(`resumed at ${start}`);
      response.end(encrypted.subarray(start));
    }
  });
  await new Promise<void>((resolve) => void storage.listen(0, '127.0.0.1', resolve));
  target.url = `http://127.0.0.1:${(storage.address() as AddressInfo).port}/`;

  const attachment = {
    attachmentId: '10000000-0000-4000-8000-000000000012',
    name: 'voice.m4a',
    mime: 'audio/mp4',
    keyB64: Buffer.from(key).toString('base64'),
    size: encrypted.length,
    plainSize: plain.length,
  };
  const streamUrl = await startStreaming(attachment);
  await vi.waitFor(() => expect(streamDownloadSize(attachment.attachmentId)).toBe(RECEIVED_BYTES));
  const fileEnd = await fetch(streamUrl!, { headers: { Range: `bytes=${plain.length - 10}-` } });
  expect(await fileEnd.bytes()).toHaveLength(10);
  expect((await waitForTransfer(attachment.attachmentId))?.status).toBe('completed');
  expect(events).toEqual(['paused', 'played', `resumed at ${RECEIVED_BYTES}`]);
  stopStreaming(attachment.attachmentId);
  storage.close();
});
