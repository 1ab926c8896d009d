/**
 * Three users act at random, two of them on two devices, while responses get lost, the server is overloaded
 * or slow, and devices are suspended, go offline, crash and restart. In the end, each device must show the
 * same as a new device of the same user. The steps are reproducible, their timing is not quite:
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
const STEPS_AWAY = 50;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Returns a generator of numbers between 0 and 1, which repeats itself for the same seed. */
function sharesOf(seed: number) {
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
  wire: TcpProxy;
}

/** Returns a line for each chat in the lists, in their order. */
const readLists = ({ client }: Device) =>
  client.run(async ({ list, listArchivedChats, listSecretChats }) => {
    const linesOf = (place: string, chats: LocalConversationRecord[]) =>
      chats.map((chat) => {
        const { decryptedTitle, participantDisplayName, type, myRole, pinned, muted, mutedUntil } = chat;
        const { lastMessageSequence, lastMessageAt, lastMessageSenderId, unreadCount } = chat;
        const { lastPreviewText, lastPreviewStatus, hasUnreadReaction } = chat;
        return JSON.stringify({
          [place]: decryptedTitle ?? participantDisplayName ?? type,
          ...{ myRole, pinned, muted, mutedUntil, unreadCount, hasUnreadReaction },
          ...{ lastMessageSequence, lastMessageAt, lastMessageSenderId, lastPreviewText, lastPreviewStatus },
        });
      });
    return [
      ...linesOf('listed', list().conversations),
      ...linesOf('archived', await listArchivedChats()),
      ...linesOf('secret', await listSecretChats()),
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
        const marks = reactions.map(({ userId, emoji }) => userId.slice(0, 4) + emoji).sort();
        const shown = isDeleted ? '×' : [renderText, sendStatus, threadId, ...marks].join(' ');
        lines.push(`${conversationId} ${messageId} ${shown}`);
      }
    }
    return lines;
  });

/** Returns what devices show differently from the first device of their owner. */
async function findDifferences(devices: Device[], read: (device: Device) => Promise<string[]>) {
  const shown = await Promise.all(devices.map(read));
  return devices.flatMap(({ owner }, at) => {
    const told = shown[devices.findIndex((first) => first.owner === owner)]!;
    const own = shown[at]!;
    if (own.join('\n') === told.join('\n')) return [];
    const more = own.filter((line) => !told.includes(line));
    const less = told.filter((line) => !own.includes(line));
    return [
      { device: `${owner} ${at}`, ...(more.length + less.length > 0 ? { more, less } : { own, told }) },
    ];
  });
}

for (const seed of SEEDS ?? [1]) {
  test(`after random steps all devices show the same (seed ${seed})`, { timeout: 600_000 }, async () => {
    const share = sharesOf(seed);
    const pick = <T>(list: T[]) => list[Math.floor(share() * list.length)]!;
    const server = await startServer();
    const people = await Promise.all(
      ['Анна', 'Борис', 'Вера'].map((displayName) => server.createAccount({ displayName })),
    );
    /** Adds new devices, which sign in one after the other. */
    async function join(...owners: typeof people) {
      const starting = owners.map(async ({ displayName: owner, email, password }) => {
        const wire = await startTcpProxy(server.url);
        return { owner, email, password: password!, wire, client: await TestClient.start(wire.url) };
      });
      const joined: Device[] = await Promise.all(starting);
      for (const { client, email, password } of joined) await client.signIn(email, password);
      return joined;
    }
    const devices = await join(...people, ...people.slice(0, 2));
    const userIds = people.map(({ userId }) => userId);
    const groupId = await devices[0]!.client.run(async ({ conversationsApi }, memberIds) => {
      for (const id of memberIds) await conversationsApi.createDirectConversation(id);
      const { id } = await conversationsApi.createGroupConversation({ title: 'Дача', memberIds });
      await conversationsApi.changeGroup(id, { topicsEnabled: true });
      return id;
    }, userIds.slice(1));

    const story: string[] = [];
    onTestFailed(() => console.error(story.join('\n')));
    /** Texts with their chats. Those in the group may be rejected if the sender has left it. */
    const kept = new Map<string, string>();
    const gone = new Set<string>();
    /** Deletions interrupted by the end of the app, which may or may not have been recorded. */
    let unclear = 0;
    let now = 0;
    let clearedAt = 0;
    const noteClearing = () => {
      clearedAt = now;
      kept.clear();
    };
    const often = Object.entries(RANDOM_ACTIONS).flatMap(([name, deed]) =>
      Array<string>(deed.often).fill(name),
    );

    async function act({ owner, client }: Device, step: number) {
      const name = pick(often);
      const word = `т${step}`;
      const at =
        story.push(`${word} ${owner} ${devices.findIndex((one) => one.client === client)}: ${name}`) - 1;
      const isClearing = name === 'delete for both';
      if (isClearing) noteClearing();
      const deed = client.run(RANDOM_ACTIONS[name]!.act, { share: share(), word, groupId, userIds });
      const done = deed.then(
        (outcome) => {
          if (outcome?.chat.conversationType !== 'direct') return;
          // A slow server may still be clearing the chat.
          if (outcome.kept && step > clearedAt + 20) kept.set(outcome.kept, outcome.chat.conversationId);
          if (outcome.gone) gone.add(outcome.gone.split(' ')[0]!);
        },
        ({ message }) => {
          if (/delete|take back/.test(name) && message === 'The client has ended') unclear += 1;
          story[at] += ` — ${message.split('\n')[0]}`;
        },
      );
      // A device that was suspended in the middle may finish much later.
      if (isClearing) void done.then(noteClearing);
      await Promise.race([done, pause(200)]);
    }
    /** Opens a chat: no user stays in the list, unless it is empty. */
    const look = ({ client }: Device) =>
      client.run(RANDOM_ACTIONS.open!.act, { share: 0, word: '', groupId, userIds }).catch(() => {});
    async function restart(device: Device) {
      await device.client.kill();
      device.client = await TestClient.start(device.wire.url, device.client.folder);
      await device.client.signIn(device.email, device.password);
      await look(device);
    }
    let away = null as { device: Device; until: number; comeBack: () => unknown } | null;
    /** Suspends the device, or cuts its connection. */
    async function leave(device: Device, until: number) {
      const { client, wire } = device;
      const isAsleep = share() < 0.5;
      if (isAsleep) await client.sleep();
      else wire.cut();
      away = { device, until, comeBack: isAsleep ? () => client.wake() : wire.mend };
    }
    async function comeBack() {
      await away?.comeBack();
      away = null;
    }

    const switches = (change: object) => server.control('PATCH', '/switches', change);
    for (const { client } of devices)
      await client.run(({ talks, waitUntil }) => waitUntil(() => talks().length));
    await Promise.all(devices.map(look));
    for (let step = 1; step <= STEPS; step++) {
      now = step;
      if (step === away?.until) await comeBack();
      const device = pick(devices.filter((one) => one !== away?.device));
      const what = share();
      if (what < 0.04) {
        story.push(`${step} ${devices.indexOf(device)} ends and starts again`);
        await restart(device);
      } else if (what < 0.08) {
        await switches({ delayMs: share() < 0.5 ? 0 : 1500, delayPath: '/conversations/' });
      } else if (what < 0.16) {
        const status = share() < 0.5 ? 503 : 'drop';
        await switches({ failNext: { count: 3, status, path: '/conversations/' } });
      } else if (what < 0.2 && !away) {
        story.push(`${step} ${devices.indexOf(device)} is away`);
        await leave(device, step + STEPS_AWAY);
      } else {
        await act(device, step);
      }
    }
    await comeBack();
    await switches({ delayMs: 0, delayPath: '', failNext: null });
    await server.control('POST', '/drop-connections', {});

    const fresh = await join(...people);
    const everybody = [...fresh, ...devices];
    try {
      for (const read of [readLists, readMessages]) {
        const differences = () => findDifferences(everybody, read);
        await expect.poll(differences, { timeout: 60_000, interval: 1000 }).toEqual([]);
      }
      const lines = (await Promise.all(fresh.map(readMessages))).flat();
      const shows = (word: string) => lines.some((line) => line.split(' ')[2] === word);
      const isListed = (chatId: string) => lines.some((line) => line.startsWith(chatId));
      const lost = [...kept].filter(([word, chatId]) => !gone.has(word) && isListed(chatId) && !shows(word));
      expect({ lost: lost.slice(unclear), gone: [...gone].filter(shows) }).toEqual({ lost: [], gone: [] });
      expect(lines.length).toBeGreaterThan(20); // otherwise there is too little to compare
    } finally {
      for (const { client, wire } of everybody) {
        await client.close();
        wire.close();
      }
      await server.close();
    }
  });
}
