import { expect, test, vi } from 'vitest';
import { prepareStubEnvelope } from '@/crypto/legacy-stub';
import { getMessageViews, onLocalMessagesChanged, upsertMessages } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import type { LocalMessageRecord } from '@/storage/types';
import { ensureDecodedViews } from './decode';

const encrypt = async (text: string) => {
  const { ciphertext, cryptoFormat } = await prepareStubEnvelope('chat', 0, text);
  return { ciphertext, cryptoFormat };
};

vi.stubGlobal('fetch', async () => Response.json({}, { status: 404 }));

const messageWithoutKey = message(1, {
  messageHeader: JSON.stringify({ v: 2, kv: 1, kid: 'key', k: 'AAAA' }),
});

test('a message whose key is still missing is retried, but reported only once', async () => {
  signInNewUser();
  await upsertMessages([messageWithoutKey]);
  const onChange = vi.fn();
  onLocalMessagesChanged(onChange);
  for (let attempt = 0; attempt < 3; attempt += 1) {
    const texts = await ensureDecodedViews([messageWithoutKey], 'group', null);
    expect(texts.get(messageWithoutKey.messageId)).toMatchObject({ decodeStatus: 'missing_session' });
  }
  expect(onChange.mock.calls).toEqual([[{ messageIds: [messageWithoutKey.messageId] }]]);
});

test('a message that is edited or deleted while it is being decrypted shows its current state', async () => {
  signInNewUser();
  const messages = [message(1, await encrypt('раз')), message(2, await encrypt('два'))];
  const [edited, deleted] = messages as [LocalMessageRecord, LocalMessageRecord];
  const now = new Date().toISOString();
  await upsertMessages([
    { ...edited, ...(await encrypt('раз и навсегда')), editedAt: now },
    { ...deleted, ciphertext: null, deletedAt: now },
  ]);
  const texts = await ensureDecodedViews(messages, 'group', null);
  expect([...texts.values()].map(({ renderText }) => renderText)).toEqual(['раз и навсегда', null]);
  const storedViews = await getMessageViews(messages.map(({ messageId }) => messageId));
  expect([...storedViews.values()].map(({ renderText }) => renderText)).toEqual(['раз и навсегда']);
});

test('a user who signs in while messages of another account wait to be decrypted receives none of them', async () => {
  signInNewUser();
  const secondMessage = message(2, await encrypt('два'));
  vi.stubGlobal('fetch', async () => {
    signInNewUser(); // the key of the first one is still being requested
    return Response.json({}, { status: 404 });
  });
  await Promise.allSettled(
    [messageWithoutKey, secondMessage].map((record) => ensureDecodedViews([record], 'group', null)),
  );
  expect(await getMessageViews([secondMessage.messageId])).toEqual(new Map());
});

test('nothing is written for a user who signs in while a long decryption pauses for rendering', async () => {
  signInNewUser();
  const record = message(1, await encrypt('раз'));
  const now = vi.spyOn(performance, 'now').mockReturnValueOnce(0).mockReturnValueOnce(1000);
  now.mockImplementationOnce(() => {
    signInNewUser();
    return 1000;
  });
  await Promise.allSettled([ensureDecodedViews([record], 'group', null)]);
  expect(now).toHaveBeenCalledTimes(3);
  expect(await getMessageViews([record.messageId])).toEqual(new Map());
});
