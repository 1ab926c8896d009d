import { expect, test } from 'vitest';
import { parseScheduledMessage } from './scheduled';

test('a scheduled message is listed even if no device has encrypted it', () => {
  const record = {
    id: 'a',
    conversationId: 'chat',
    senderId: 'me',
    senderDeviceId: null,
    cryptoFormat: 'STUB_V1',
    ciphertext: '{}',
    createdAt: '2029-01-01T09:00:00.000Z',
  };
  expect(parseScheduledMessage(record)).toMatchObject(record);
});
