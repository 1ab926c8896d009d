/**
 * Two people with two devices each do things at random, while answers get lost, the server is busy or slow, and devices
 * end and start again. Then all of them, and a new device of each person, must show the same. Steps are repeatable, their
 * timing is not quite: KESTRUP_SEEDS=1,2,3 tries others.
 */
import { expect, test } from 'vitest';
import type { ConversationContext } from '@/model/types/timeline';
import { TestClient } from '../helpers/client.ts';
import { startServer } from '../helpers/server.ts';
import { openChat, shownTexts } from '../helpers/two-people.ts';

const SEEDS = (process.env.KESTRUP_SEEDS ?? '1').split(',').map(Number);
const STEPS = 60;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Shares between 0 and 1, the same for each seed. */
function sharesOf(seed: number) {
  let state = seed * 2654435761;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    const value = Math.imul(state ^ (state >>> 15), 1 | state);
    return ((value ^ (value >>> 14)) >>> 0) / 4294967296;
  };
}

interface Device {
  email: string;
  password: string;
  client: TestClient;
  chat: ConversationContext;
}

type Deed = 'send' | 'edit' | 'delete' | 'react' | 'take back';

/** Answers the text that shall be gone, if any. */
const act = ({ client, chat }: Device, deed: Deed, share: number, word: string) =>
  client.run(
    async ({ messages }, { chat, deed, share, word }) => {
      const id = chat.conversationId;
      const rows = messages().byConversation[id]?.rows ?? [];
      const pick = <T>(list: T[]) => list[Math.floor(share * share * list.length)];
      if (deed === 'take back') {
        const row = pick(rows.filter(({ messageId }) => !messageId));
        if (!row) return null;
        await messages().discardPendingMessage(id, row.key.replace(/^pending:/, ''));
        return row.renderText;
      }
      const row = pick(
        rows.filter((one) => one.messageId && !one.isDeleted && (one.isOwn || deed === 'react')),
      );
      if (deed === 'send' || !row) {
        await messages().sendMessage(chat, word, null, null, [], { isKeptEnough: true });
        return null;
      }
      const { messageId, renderText } = row as typeof row & { messageId: string };
      if (deed === 'edit')
        await messages().editMessage(chat, messageId, `${renderText?.split(' ')[0]} ${word}`, []);
      else if (deed === 'delete') await messages().deleteMessageAction(id, messageId);
      else await messages().setReaction(id, messageId, share < 0.5 ? '👍' : '🔥');
      return deed === 'delete' ? renderText : null;
    },
    { chat, deed, share, word },
  );

/** Everything that a device shows of the chat, oldest first. */
async function read({ client, chat }: Device) {
  await openChat(client, chat);
  return client.run(async ({ messages }, context) => {
    const timeline = () => messages().byConversation[context.conversationId]!;
    for (let page = 0; timeline().hasMoreOlder && page < 20; page++)
      await messages().loadOlderHistory(context);
    return timeline()
      .rows.filter((row) => !row.systemNoticeType)
      .map(({ messageId, renderText, isDeleted, sendStatus, reactions }) => {
        const marks = reactions.map(({ userId, emoji }) => userId.slice(0, 4) + emoji).sort();
        return isDeleted ? `${messageId} ×` : `${messageId} ${renderText} ${sendStatus} ${marks}`;
      })
      .reverse();
  }, chat);
}

for (const seed of SEEDS) {
  test(`after random steps all devices show the same (seed ${seed})`, { timeout: 300_000 }, async () => {
    const share = sharesOf(seed);
    const server = await startServer();
    const [anna, boris] = [await server.createAccount(), await server.createAccount()];
    /** A new device for each, one after the other. */
    const join = async (...people: (typeof anna)[]) => {
      const clients = await Promise.all(people.map(() => TestClient.start(server.url)));
      const joined: Device[] = [];
      for (const [at, { email, password, userId }] of people.entries()) {
        const client = clients[at]!;
        await client.signIn(email, password!);
        const chat = await client.chatWith(userId === anna.userId ? boris.userId : anna.userId);
        joined.push({ email, password: password!, client, chat });
      }
      return joined;
    };
    const devices = await join(anna, boris, anna, boris);
    for (const device of devices) await openChat(device.client, device.chat);

    const gone = new Set<string>();
    const restart = async (device: Device) => {
      await device.client.kill();
      device.client = await TestClient.start(server.url, device.client.folder);
      await device.client.signIn(device.email, device.password);
      await openChat(device.client, device.chat);
    };
    const switches = (change: object) => server.control('PATCH', '/switches', change);
    const path = `/conversations/${devices[0]!.chat.conversationId}/messages`;
    for (let step = 1; step <= STEPS; step++) {
      const device = devices[Math.floor(share() * devices.length)]!;
      const what = share();
      if (what < 0.05) await restart(device);
      else if (what < 0.1) await switches({ delayMs: share() < 0.5 ? 0 : 1500, delayPath: path });
      else if (what < 0.2) {
        await switches({ failNext: { count: 3, status: share() < 0.5 ? 503 : 'drop', path } });
      } else if (what < 0.23 && step < STEPS / 2) {
        // Early enough that much is written after it. The app ends before the device has forgotten them, too.
        await device.client.run(
          ({ conversationsApi }, id) => conversationsApi.deleteConversationForAll(id),
          device.chat.conversationId,
        );
      } else {
        const deeds = ['send', 'send', 'send', 'edit', 'delete', 'react', 'take back'] as const;
        const deed = deeds[Math.floor(share() * deeds.length)]!;
        const done = act(device, deed, share(), `т${step}`).then(
          (text) => text && gone.add(text.split(' ')[0]!),
          () => {}, // the device has ended
        );
        await Promise.race([done, pause(200)]);
      }
    }

    await switches({ delayMs: 0, delayPath: '', failNext: null });
    await server.control('POST', '/drop-connections', {});
    const everybody = [...(await join(anna, boris)), ...devices];
    await expect
      .poll(
        async () => {
          const [told, ...others] = await Promise.all(everybody.map(read));
          return others.flatMap((shown, at) =>
            shown.join('\n') === told!.join('\n')
              ? []
              : [
                  {
                    device: at,
                    more: shown.filter((row) => !told!.includes(row)),
                    less: told!.filter((row) => !shown.includes(row)),
                  },
                ],
          );
        },
        { timeout: 120_000, interval: 2000 },
      )
      .toEqual([]);
    const texts = (await shownTexts(everybody[0]!.client, everybody[0]!.chat)).map(
      (text) => text.split(' ')[0],
    );
    expect(texts.filter((text) => gone.has(text!))).toEqual([]);
    const left = texts.filter((text) => text !== '×');
    expect(left.length).toBeGreaterThan(5); // else there is little to agree on
    expect(new Set(left).size).toBe(left.length);
    await Promise.all(everybody.map(({ client }) => client.close()));
    await server.close();
  });
}
