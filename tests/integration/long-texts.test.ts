import { readdirSync, statSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import type { TestClient } from '../helpers/client.ts';
import { openChat, startTwoPeople } from '../helpers/two-people.ts';

/** Empties the write-ahead log, so that its size shows how much the database writes from now on. */
const truncateLog = (client: TestClient) =>
  client.run(async ({ database }) => {
    await (await database()).getAll('PRAGMA wal_checkpoint(TRUNCATE)');
  });

function getLogSize({ folder }: TestClient): number {
  const logs = readdirSync(folder).filter((name) => name.endsWith('-wal'));
  return Math.max(...logs.map((name) => statSync(path.join(folder, name)).size));
}

test('a long text is written once, not again with every later change', async () => {
  const { anna, boris, withAnna, withBoris, close } = await startTwoPeople();
  const waitForPreview = (text: string) =>
    anna.client.run(
      ({ list, waitUntil }, start) =>
        waitUntil(() => list().conversations.some((chat) => chat.lastPreviewText?.startsWith(start))),
      text,
    );
  await boris.client.sendText(withAnna, 'ж'.repeat(600_000));
  await waitForPreview('жжж');
  await truncateLog(anna.client);
  for (const text of ['раз', 'два', 'три']) {
    await boris.client.sendText(withAnna, text);
    await waitForPreview(text);
  }
  await openChat(anna.client, withBoris);
  await anna.client.run(({ list }) => list().syncFromServer({ full: true }));
  // The snapshot for the next opening is written last. Writes run in order: once another one has finished,
  // the log contains the snapshot, too.
  await anna.client.run(
    async ({ getChatOpenSnapshotKey, list, saveFeedCache, waitUntil }, { conversationId }) => {
      await waitUntil(() => {
        const chat = list().conversations.find((chat) => chat.conversationId === conversationId)!;
        return getChatOpenSnapshotKey(conversationId) === `${chat.lastMessageSequence}|0`;
      });
      await saveFeedCache('after the snapshot', '');
    },
    withBoris,
  );
  expect(getLogSize(anna.client)).toBeLessThan(800_000);
  await close();
});
