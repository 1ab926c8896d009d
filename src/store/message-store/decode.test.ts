import { expect, test, vi } from 'vitest';
import { onLocalMessagesChanged, upsertMessages } from '@/storage/messages';
import { message, signInSomebodyNew } from '@/storage/test-records';
import { ensureDecodedViews } from './decode';

vi.stubGlobal('fetch', async () => Response.json({}, { status: 404 }));

test('a message whose key is still missing is tried again, but told only once', async () => {
  signInSomebodyNew();
  const sealed = message(1, { messageHeader: JSON.stringify({ v: 2, kv: 1, kid: 'key', k: 'AAAA' }) });
  await upsertMessages([sealed]);
  const heard = vi.fn();
  onLocalMessagesChanged(heard);
  for (let reading = 0; reading < 3; reading += 1) {
    const texts = await ensureDecodedViews([sealed], 'group', null);
    expect(texts.get(sealed.messageId)).toMatchObject({ decodeStatus: 'missing_session' });
  }
  expect(heard.mock.calls).toEqual([[{ messageIds: [sealed.messageId] }]]);
});
