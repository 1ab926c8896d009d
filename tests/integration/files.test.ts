import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { openChat, startTwoPeople, type TwoPeople } from '../helpers/two-people.ts';

let people: TwoPeople;

const DEFAULT_SWITCHES = {
  failNext: null,
  stream: true,
  singleLimit: 8_388_608,
  partSize: 8_388_608,
  delayMs: 0,
};
const setSwitches = (changes: object) => people.server.control('PATCH', '/switches', changes);

beforeAll(async () => {
  people = await startTwoPeople();
});
afterEach(() => setSwitches(DEFAULT_SWITCHES));
afterAll(() => people?.close());

const FILE = { mime: 'application/pdf', kind: 'file', width: null, height: null } as const;

/** Lets Anna pick a file of this length and send it. */
async function sendFile(name: string, length: number) {
  const { anna, withBoris } = people;
  await anna.client.run(
    ({ storedFiles, messages }, args) => {
      const bytes = Uint8Array.from({ length: args.length }, (_, index) => (index * 31 + args.length) % 251);
      storedFiles.addSourceForTest(args.file.localUri, bytes);
      return messages().sendMessage(args.context, '', null, null, [args.file]);
    },
    {
      length,
      context: withBoris,
      file: { ...FILE, name, localUri: `file:///${name}` } satisfies OutgoingAttachment,
    },
  );
}

/** Lets Boris wait for the message and download its file. Returns whether every byte has arrived. */
function receiveFile(name: string, length: number) {
  const { boris, withAnna } = people;
  return boris.client.run(
    async ({ messages, transfers, fileCache, waitUntil }, args) => {
      const { conversationId } = args.context;
      if (messages().activeConversationId !== conversationId) {
        messages().setActiveConversation(conversationId, args.context);
        await messages().openConversation(args.context);
      }
      const attachment = await waitUntil(() =>
        messages()
          .byConversation[conversationId]?.rows.flatMap((row) => row.attachments)
          .find((file) => file.name === args.name),
      );
      transfers.getState().startDownload({ attachment, conversationId });
      const { status, errorMessage } = await waitUntil(() => {
        const transfer = transfers.getState().transfers[attachment.attachmentId];
        return transfer && transfer.status !== 'in_progress' ? transfer : null;
      });
      const bytes = await fileCache.readFinalAttachmentBytes(attachment, 0, args.length + 1);
      const isWhole =
        bytes?.length === args.length &&
        bytes.every((byte, index) => byte === (index * 31 + args.length) % 251);
      return { status, errorMessage, isWhole, attachmentId: attachment.attachmentId };
    },
    { name, length, context: withAnna },
  );
}

/** Waits until Boris's device has finished its current work on a file, successfully or not. */
const waitUntilTransferStops = (name: string) =>
  people.boris.client.run(async ({ afterRun, transfers }, fileName) => {
    const { id } = Object.values(transfers.getState().transfers).find(
      (transfer) => transfer.name === fileName,
    )!;
    await new Promise<void>((resolve) => afterRun(id, resolve));
  }, name);

const ARRIVED = { status: 'completed', errorMessage: null, isWhole: true };

test.each([
  ['by stream', {}, 3_000_000],
  ['in streamed pieces', { singleLimit: 1000, partSize: 1_500_000 }, 4_000_000],
  ['in one piece', { stream: false }, 3_000_000],
  ['in parts', { stream: false, singleLimit: 1000, partSize: 1_500_000 }, 6_000_000],
  ['although it is empty', {}, 0],
])('a file arrives %s', async (method, changes, length) => {
  await setSwitches(changes);
  const name = `100% #1? ${method}.pdf`;
  await sendFile(name, length);
  expect(await receiveFile(name, length)).toMatchObject(ARRIVED);
});

test.each([true, false])(
  'a download from an overloaded server is postponed (streamed: %s)',
  async (stream) => {
    await setSwitches({ stream });
    const name = `busy, ${stream}.pdf`;
    await sendFile(name, 20_000);
    const failureCount = 1000;
    await setSwitches({ failNext: { count: failureCount, status: 503, method: 'GET', path: '/storage' } });
    const download = receiveFile(name, 20_000);
    const { core } = people.server;
    await vi.waitFor(() => expect(core.switches.failNext!.count).toBeLessThan(failureCount));
    await waitUntilTransferStops(name);
    expect(core.switches.failNext!.count).toBe(failureCount - 1); // it was requested only once
    await setSwitches(DEFAULT_SWITCHES);
    expect(await download).toMatchObject(ARRIVED);
  },
);

test('an upload survives a server error, even if it is cancelled and immediately retried', async () => {
  await setSwitches({ failNext: { count: 1, status: 503, path: '/conversations' }, delayMs: 100 });
  await sendFile('wanted.pdf', 3_000_000);
  await people.anna.client.run(async ({ transfers, waitUntil }) => {
    const find = () =>
      Object.values(transfers.getState().transfers).find((transfer) => transfer.name === 'wanted.pdf');
    const { id } = await waitUntil(find);
    transfers.getState().cancelTransfer(id);
    transfers.getState().retryUpload(id);
  });
  expect(await receiveFile('wanted.pdf', 3_000_000)).toMatchObject(ARRIVED);
});

test.each([
  [{ message: 'PRIVACY_MESSAGES_RESTRICTED' }, 'Пользователь ограничил круг лиц, которые могут ему писать'],
  [{ errorCode: 'RECIPIENT_NOT_READY', message: '…' }, 'Собеседник пока недоступен для сообщений'],
])('a file rejected with %o shows the reason', async (body, reason) => {
  const { conversationId } = people.withBoris;
  const path = `/conversations/${conversationId}/attachments`;
  await setSwitches({ failNext: { count: 1, status: 403, path, body } });
  await sendFile('unwanted.pdf', 10);
  const errorMessage = await people.anna.client.run(async ({ messages, waitUntil }, chatId) => {
    const findFailed = () =>
      messages().byConversation[chatId]?.rows.find(({ sendStatus }) => sendStatus === 'failed');
    const { key, errorMessage } = await waitUntil(findFailed);
    await messages().discardPendingMessage(chatId, key.replace('pending:', ''));
    return errorMessage;
  }, conversationId);
  expect(errorMessage).toBe(reason);
});

test('a sent file is available on the device without downloading it', async () => {
  await sendFile('own.pdf', 3_000_000);
  const ownFile = await people.anna.client.run(
    async ({ messages, transfers, fileCache, waitUntil }, { conversationId }) => {
      const attachment = await waitUntil(() =>
        messages()
          .byConversation[conversationId]?.rows.flatMap((row) => row.attachments)
          .find((file) => file.name === 'own.pdf'),
      );
      await waitUntil(() => fileCache.getFinalAttachmentPathIfCached(attachment));
      const bytes = await fileCache.readFinalAttachmentBytes(attachment, 0, 3_000_001);
      return { length: bytes?.length, transfer: transfers.getState().transfers[attachment.attachmentId] };
    },
    people.withBoris,
  );
  expect(ownFile).toEqual({ length: 3_000_000 });
});

test.each([
  ['the file that was uploaded', ['first.pdf', 'lost.pdf'], ['first.pdf']],
  ['both uploaded files', ['first.pdf', 'second.pdf'], ['first.pdf', 'second.pdf']],
])('taking an unsent message back into the composer keeps %s', async (_, names, storedNames) => {
  const path = `/conversations/${people.withBoris.conversationId}/messages`;
  await setSwitches({ failNext: { count: 1000, status: 503, path } });
  const files = names.map((name) => ({ ...FILE, name, localUri: `blob:${name}` }));
  const savedNames = await people.anna.client.run(
    async ({ storedFiles, messages, transfers, unsentFiles, waitUntil }, args) => {
      for (const name of args.storedNames)
        storedFiles.addSourceForTest(`blob:${name}`, new Uint8Array(20_000));
      const id = (await messages().sendMessage(args.context, 'Лови', null, null, args.files))!;
      await waitUntil(() =>
        Object.values(transfers.getState().transfers).every(({ status }) => status !== 'in_progress'),
      );
      const restored = await unsentFiles.moveUploadsToComposer(id.replace('local-', ''), args.files);
      await messages().discardPendingMessage(args.context.conversationId, id);
      // Files with a `blob:` URI are lost when the page closes.
      return restored.filter(({ localUri }) => !localUri.startsWith('blob:')).map(({ name }) => name);
    },
    { storedNames, context: people.withBoris, files },
  );
  expect(savedNames).toEqual(storedNames);
});

test('a pending edit that waits for its file does not overwrite newer text', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  await anna.client.sendText(withBoris, 'Смета');
  await setSwitches({ failNext: { count: 1, status: 503, method: 'POST', path: '/attachments' } });
  const file = { ...FILE, name: 'смета.pdf', localUri: 'blob:estimate' };
  await anna.client.run(
    async ({ storedFiles, messages }, args) => {
      storedFiles.addSourceForTest(args.file.localUri, new Uint8Array(9));
      const { rows } = messages().byConversation[args.context.conversationId]!;
      const { messageId } = rows.find((row) => row.renderText === 'Смета')!;
      const fileEdit = messages().editWithFiles(args.context, messageId!, 'Смета на май', [], [args.file]);
      await messages().editMessage(args.context, messageId!, 'Смета на июнь', []);
      await fileEdit;
    },
    { context: withBoris, file },
  );
  await openChat(boris.client, withAnna);
  const text = await boris.client.run(
    ({ messages, waitUntil }, { conversationId, name }) =>
      waitUntil(
        () =>
          messages().byConversation[conversationId]?.rows.find(({ attachments }) =>
            attachments.some((attachment) => attachment.name === name),
          )?.renderText,
      ),
    { ...withAnna, name: file.name },
  );
  expect(text).toBe('Смета на июнь');
});

test('a cancelled download stays cancelled, even if its next part was already requested', async () => {
  await sendFile('unwanted.pdf', 5_000_000); // two pieces
  await setSwitches({ stream: false });
  const { boris, withAnna } = people;
  await openChat(boris.client, withAnna);
  const attachment = await boris.client.run(
    async ({ requestHold, messages, transfers, waitUntil }, { conversationId }) => {
      const attachment = await waitUntil(() =>
        messages()
          .byConversation[conversationId]?.rows.flatMap((row) => row.attachments)
          .find((file) => file.name === 'unwanted.pdf'),
      );
      requestHold.hold(/ bytes=[1-9]/);
      const { startDownload, cancelTransfer } = transfers.getState();
      startDownload({ attachment, conversationId });
      await waitUntil(() => transfers.getState().transfers[attachment.attachmentId]?.completedBytes);
      cancelTransfer(attachment.attachmentId);
      requestHold.release();
      return attachment;
    },
    withAnna,
  );
  await waitUntilTransferStops('unwanted.pdf');
  const result = await boris.client.run(async ({ fileCache, transfers }, file) => {
    const { status, completedBytes, totalBytes } = transfers.getState().transfers[file.attachmentId]!;
    const isCached = (await fileCache.getFinalAttachmentPathIfCached(file)) !== null;
    return { status, isWhole: completedBytes === totalBytes, isCached };
  }, attachment);
  expect(result).toEqual({ status: 'cancelled', isWhole: false, isCached: false });
});

test('discarding an unsent message deletes its file from the device', async () => {
  const { anna, withBoris } = people;
  await setSwitches({ failNext: { count: 1000, status: 503, method: 'POST', path: '/attachments' } });
  await sendFile('unwanted.pdf', 3_000_000);
  const remainingUploads = await anna.client.run(
    async ({ messages, storedFiles, waitUntil }, { conversationId }) => {
      const countUploads = () => storedFiles.listStoredFiles('uploads').length;
      await waitUntil(countUploads);
      const row = messages().byConversation[conversationId]!.rows.find(
        ({ sendStatus }) => sendStatus !== 'delivered',
      );
      await messages().discardPendingMessage(conversationId, row!.key.replace('pending:', ''));
      await waitUntil(() => countUploads() === 0).catch(() => {});
      return countUploads();
    },
    withBoris,
  );
  expect(remainingUploads).toBe(0);
});

test('a file damaged on the server shows an error, and arrives complete once it is repaired', async () => {
  await sendFile('damaged.pdf', 2_500_000);
  const { attachmentId } = await people.boris.client.run(async ({ messages, waitUntil }, context) => {
    messages().setActiveConversation(context.conversationId, context);
    await messages().openConversation(context);
    return waitUntil(() =>
      messages()
        .byConversation[context.conversationId]?.rows.flatMap((row) => row.attachments)
        .find((file) => file.name === 'damaged.pdf'),
    );
  }, people.withAnna);
  const toggleDamage = () =>
    people.server.control('POST', `/attachments/${attachmentId}/damage`, { offset: 1_300_000 });
  await toggleDamage();
  expect(await receiveFile('damaged.pdf', 2_500_000)).toMatchObject({ status: 'failed', isWhole: false });
  await toggleDamage(); // flips the same bit back
  expect(await receiveFile('damaged.pdf', 2_500_000)).toMatchObject(ARRIVED);
});
