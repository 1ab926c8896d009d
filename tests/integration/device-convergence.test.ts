/**
 * Three users act at random, two of them on two devices, while responses get lost, the server is overloaded
 * or slow, and devices are suspended, go offline, crash and restart. In the end, each device must show the
 * same as a new device of the same user. The steps are reproducible, but not their exact timing.
 * KESTRUP_SEEDS=1,2,3 runs other and longer sequences.
 */
import { expect, onTestFailed, test } from 'vitest';
import type { LocalConversationRecord } from '@/storage/types';
import { TestClient } from '../helpers/client.ts';
import { RANDOM_ACTIONS } from '../helpers/random-actions.ts';
import { startServer } from '../helpers/server.ts';
import { startTcpProxy, type TcpProxy } from '../helpers/tcp-proxy.ts';

const SEEDS = process.env.KESTRUP_SEEDS?.split(',').map(Number);
const STEPS = SEEDS ? 250 : 50;
const ABSENCE_STEPS = 50;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Returns a generator of numbers between 0 and 1, which repeats itself for the same seed. */
function createRandom(seed: number) {
  let state = seed * 2654435761;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    const value = Math.imul(state ^ (state >>> 15), 1 | state);
    return ((value ^ (value >>> 14)) >>> 0) / 4294967296;
  };
}

interface Device {
  owner: string;
  email: string;
  password: string;
  client: TestClient;
  proxy: TcpProxy;
}

/** Returns a line for each chat in the lists, in their order. */
const readLists = ({ client }: Device) =>
  client.run(async ({ list, listArchivedChats, listSecretChats }) => {
    const describeChats = (section: string, chats: LocalConversationRecord[]) =>
      chats.map((chat) => {
        const { decryptedTitle, participantDisplayName, type, myRole, pinned, muted, mutedUntil } = chat;
        const { lastMessageSequence, lastMessageAt, lastMessageSenderId, unreadCount } = chat;
        const { lastPreviewText, lastPreviewStatus, hasUnreadReaction } = chat;
        return JSON.stringify({
          [section]: decryptedTitle ?? participantDisplayName ?? type,
          myRole,
          pinned,
          muted,
          mutedUntil,
          unreadCount,
          hasUnreadReaction,
          lastMessageSequence,
          lastMessageAt,
          lastMessageSenderId,
          lastPreviewText,
          lastPreviewStatus,
        });
      });
    return [
      ...describeChats('listed', list().conversations),
      ...describeChats('archived', await listArchivedChats()),
      ...describeChats('secret', await listSecretChats()),
    ];
  });

/** Returns a line for each message of all chats, each chat from its beginning. */
const readMessages = ({ client }: Device) =>
  client.run(async ({ contextOfRecord, list, listArchivedChats, listSecretChats, messages }) => {
    const chats = [...list().conversations, ...(await listArchivedChats()), ...(await listSecretChats())];
    const lines: string[] = [];
    for (const context of chats.map(contextOfRecord)) {
      const { conversationId } = context;
      const timeline = () => messages().byConversation[conversationId]!;
      messages().setActiveConversation(conversationId, context);
      await messages().returnToLiveTail(context); // a chat that was left far up would reopen there
      await messages().openConversation(context, { atEnd: true });
      for (let page = 0; timeline().hasMoreOlder && page < 20; page++)
        await messages().loadOlderHistory(context);
      for (const row of timeline().rows.toReversed()) {
        const { messageId, renderText, isDeleted, sendStatus, threadId, reactions } = row;
        const reactionTexts = reactions.map(({ userId, emoji }) => userId.slice(0, 4) + emoji).sort();
        const shown = isDeleted ? '×' : [renderText, sendStatus, threadId, ...reactionTexts].join(' ');
        lines.push(`${conversationId} ${messageId} ${shown}`);
      }
    }
    return lines;
  });

/** Returns what devices show differently from the first device of their owner. */
async function findDifferences(devices: Device[], read: (device: Device) => Promise<string[]>) {
  const shown = await Promise.all(devices.map(read));
  return devices.flatMap(({ owner }, index) => {
    const expected = shown[devices.findIndex((first) => first.owner === owner)]!;
    const actual = shown[index]!;
    if (actual.join('\n') === expected.join('\n')) return [];
    const extra = actual.filter((line) => !expected.includes(line));
    const missing = expected.filter((line) => !actual.includes(line));
    return [
      {
        device: `${owner} ${index}`,
        ...(extra.length + missing.length > 0 ? { extra, missing } : { actual, expected }),
      },
    ];
  });
}

for (const seed of SEEDS ?? [1]) {
  test(`after random steps, all devices show the same (seed ${seed})`, { timeout: 600_000 }, async () => {
    const random = createRandom(seed);
    const pick = <T>(list: T[]) => list[Math.floor(random() * list.length)]!;
    const server = await startServer();
    const accounts = await Promise.all(
      ['Анна', 'Борис', 'Вера'].map((displayName) => server.createAccount({ displayName })),
    );
    /** Adds new devices, which sign in one after the other. */
    async function addDevices(...owners: typeof accounts) {
      const pendingDevices = owners.map(async ({ displayName: owner, email, password }) => {
        const proxy = await startTcpProxy(server.url);
        return { owner, email, password: password!, proxy, client: await TestClient.start(proxy.url) };
      });
      const newDevices: Device[] = await Promise.all(pendingDevices);
      for (const { client, email, password } of newDevices) await client.signIn(email, password);
      return newDevices;
    }
    const devices = await addDevices(...accounts, ...accounts.slice(0, 2));
    const userIds = accounts.map(({ userId }) => userId);
    const groupId = await devices[0]!.client.run(async ({ conversationsApi }, memberIds) => {
      for (const id of memberIds) await conversationsApi.createDirectConversation(id);
      const { id } = await conversationsApi.createGroupConversation({ title: 'Дача', memberIds });
      await conversationsApi.changeGroup(id, { topicsEnabled: true });
      return id;
    }, userIds.slice(1));

    const log: string[] = [];
    onTestFailed(() => console.error(log.join('\n')));
    /**
     * Texts sent to direct chats, with their chat. The server may reject those sent to the group, because the
     * sender is no longer a member.
     */
    const sentTexts = new Map<string, string>();
    const deletedTexts = new Set<string>();
    /** Deletions during which the app was killed. They may or may not have been recorded. */
    let interruptedDeletions = 0;
    let currentStep = 0;
    /** The last step in which a direct chat was deleted for both users. */
    let lastClearingStep = 0;
    const recordClearing = () => {
      lastClearingStep = currentStep;
      sentTexts.clear();
    };
    const weightedNames = Object.entries(RANDOM_ACTIONS).flatMap(([name, action]) =>
      Array<string>(action.weight).fill(name),
    );

    async function performAction({ owner, client }: Device, step: number) {
      const name = pick(weightedNames);
      const text = `т${step}`;
      const deviceIndex = devices.findIndex((other) => other.client === client);
      const logIndex = log.length;
      log.push(`${text} ${owner} ${deviceIndex}: ${name}`);
      const isClearing = name === 'delete for both';
      if (isClearing) recordClearing();
      const running = client.run(RANDOM_ACTIONS[name]!.run, { fraction: random(), text, groupId, userIds });
      const finished = running.then(
        (expectedText) => {
          if (expectedText?.chat.conversationType !== 'direct') return;
          // A slow server may still be deleting the chat, including this message.
          const isChatStable = step > lastClearingStep + 20;
          if (expectedText.present && isChatStable)
            sentTexts.set(expectedText.present, expectedText.chat.conversationId);
          if (expectedText.absent) deletedTexts.add(expectedText.absent.split(' ')[0]!);
        },
        ({ message }) => {
          if (/delete|discard/.test(name) && message === 'The client process has exited')
            interruptedDeletions += 1;
          log[logIndex] += ` — ${message.split('\n')[0]}`;
        },
      );
      // A device that was suspended in the middle may finish much later.
      if (isClearing) void finished.then(recordClearing);
      await Promise.race([finished, pause(200)]);
    }
    /** Opens the first chat, if there is one: users spend most of their time in a chat. */
    const openFirstChat = ({ client }: Device) =>
      client.run(RANDOM_ACTIONS.open!.run, { fraction: 0, text: '', groupId, userIds }).catch(() => {});
    async function restart(device: Device) {
      await device.client.kill();
      device.client = await TestClient.start(device.proxy.url, device.client.folder);
      await device.client.signIn(device.email, device.password);
      await openFirstChat(device);
    }
    let absence = null as { device: Device; until: number; reconnect: () => unknown } | null;
    /** Suspends the device, or cuts its connection. */
    async function disconnect(device: Device, until: number) {
      const { client, proxy } = device;
      const isSuspended = random() < 0.5;
      if (isSuspended) await client.suspend();
      else proxy.cut();
      absence = { device, until, reconnect: isSuspended ? () => client.resume() : proxy.restore };
    }
    async function reconnect() {
      await absence?.reconnect();
      absence = null;
    }

    const setSwitches = (values: object) => server.control('PATCH', '/switches', values);
    for (const { client } of devices)
      await client.run(({ listWritableChats, waitUntil }) => waitUntil(() => listWritableChats().length));
    await Promise.all(devices.map(openFirstChat));
    for (let step = 1; step <= STEPS; step++) {
      currentStep = step;
      if (step === absence?.until) await reconnect();
      const device = pick(devices.filter((other) => other !== absence?.device));
      const chance = random();
      if (chance < 0.04) {
        log.push(`${step} ${devices.indexOf(device)} is killed and restarted`);
        await restart(device);
      } else if (chance < 0.08) {
        await setSwitches({ delayMs: random() < 0.5 ? 0 : 1500, delayPath: '/conversations/' });
      } else if (chance < 0.16) {
        const status = random() < 0.5 ? 503 : 'drop';
        await setSwitches({ failNext: { count: 3, status, path: '/conversations/' } });
      } else if (chance < 0.2 && !absence) {
        log.push(`${step} ${devices.indexOf(device)} is suspended or offline`);
        await disconnect(device, step + ABSENCE_STEPS);
      } else {
        await performAction(device, step);
      }
    }
    await reconnect();
    await setSwitches({ delayMs: 0, delayPath: '', failNext: null });
    await server.control('POST', '/drop-connections', {});

    const referenceDevices = await addDevices(...accounts);
    const allDevices = [...referenceDevices, ...devices];
    try {
      for (const read of [readLists, readMessages]) {
        const differences = () => findDifferences(allDevices, read);
        await expect.poll(differences, { timeout: 60_000, interval: 1000 }).toEqual([]);
      }
      const lines = (await Promise.all(referenceDevices.map(readMessages))).flat();
      // Each line starts with the IDs of the chat and the message, followed by the text.
      const isShown = (text: string) => lines.some((line) => line.split(' ')[2] === text);
      const isListed = (chatId: string) => lines.some((line) => line.startsWith(chatId));
      const lost = [...sentTexts].filter(
        ([text, chatId]) => !deletedTexts.has(text) && isListed(chatId) && !isShown(text),
      );
      const restored = [...deletedTexts].filter(isShown);
      const unexplainedLosses = lost.slice(interruptedDeletions); // each of these may have deleted one text
      expect({ unexplainedLosses, restored }).toEqual({ unexplainedLosses: [], restored: [] });
      expect(lines.length).toBeGreaterThan(20); // otherwise there is too little to compare
    } finally {
      for (const { client, proxy } of allDevices) {
        await client.close();
        proxy.close();
      }
      await server.close();
    }
  });
}
