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

test('after a backup is restored, new data gets higher numbers than anything devices already have', async () => {
  const write = async (user: ApiUser) => {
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
  const before = await startServer({ dataFolder: path.join(dataFolder, 'data') });
  const anna = await signIn(before);
  await write(anna);
  const copy = path.join(dataFolder, 'copy');
  cpSync(path.join(dataFolder, 'data'), copy, { recursive: true });
  await write(anna);
  const numbersBefore = await write(anna);
  await before.close();

  const after = await startServer({ dataFolder: copy });
  const numbersAfter = await write(await signIn(after, anna));
  expect(numbersAfter.map((number, index) => number > numbersBefore[index]!)).toEqual([true, true, true]);
  await after.close();
});
