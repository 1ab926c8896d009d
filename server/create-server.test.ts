import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type ApiUser, callApi, signIn } from '../tests/helpers/api-user';
import { startServer } from '../tests/helpers/server';

let dataFolder: string;
beforeEach(() => {
  dataFolder = mkdtempSync(path.join(tmpdir(), 'kestrup-'));
});
afterEach(() => rmSync(dataFolder, { recursive: true }));

test('only one server at a time can use a data folder', async () => {
  const first = await startServer({ dataFolder });
  await expect(startServer({ dataFolder })).rejects.toThrow('database is locked');
  await first.close();
  const next = await startServer({ dataFolder });
  await next.close();
});

test('after a backup is restored, new sequences and revisions exceed all that devices know', async () => {
  /** Returns the sequence of the message, and the revisions of the inbox and the chat. */
  const sendAndEditMessage = async (user: ApiUser) => {
    const { conversation } = await callApi(user, 'GET /conversations/saved');
    const { message } = await callApi(user, `POST /conversations/${conversation.id}/messages`, {
      clientMessageId: crypto.randomUUID(),
      ciphertext: 'молоко',
      cryptoFormat: 'STUB_V1',
      senderDeviceId: user.deviceId,
    });
    await callApi(user, `PATCH /conversations/${conversation.id}/messages/${message.id}`, {
      ciphertext: 'хлеб',
    });
    const inbox = await callApi(user, 'GET /inbox/delta');
    const changes = await callApi(user, `GET /conversations/${conversation.id}/messages/changes`);
    return [message.sequence, inbox.revision, changes.revision].map(Number);
  };
  const originalServer = await startServer({ dataFolder: path.join(dataFolder, 'data') });
  const anna = await signIn(originalServer);
  await sendAndEditMessage(anna);
  const backup = path.join(dataFolder, 'backup');
  cpSync(path.join(dataFolder, 'data'), backup, { recursive: true });
  await sendAndEditMessage(anna);
  const knownNumbers = await sendAndEditMessage(anna);
  await originalServer.close();

  const restoredServer = await startServer({ dataFolder: backup });
  const newNumbers = await sendAndEditMessage(await signIn(restoredServer, anna));
  expect(newNumbers.map((number, index) => number > knownNumbers[index]!)).toEqual([true, true, true]);
  await restoredServer.close();
});
