import { afterEach, expect, test, vi } from 'vitest';
import { forwardAttachment } from './attachments-api';

afterEach(() => vi.unstubAllGlobals());

test('forwarding a file is retried after a lost response', async () => {
  const copy = { attachmentId: 'copy', size: 1 };
  const respond = vi.fn(async () => Response.json(copy));
  vi.stubGlobal('fetch', respond.mockRejectedValueOnce(new TypeError('Failed to fetch')));
  expect(await forwardAttachment(crypto.randomUUID(), 'chat')).toEqual(copy);
});
