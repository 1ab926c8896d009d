/** The demo users, and the chats, channels and spaces they have written in. */
import { type Account, findAccount, setAvatar } from '../core/accounts.ts';
import { updateLastSeen } from '../core/presence.ts';
import { createDemoActions, type DemoTools, PEOPLE } from './demo-actions.ts';
import { generateAvatar } from './generate-avatar.ts';
import { spaceStub, topicStub } from './stub-text.ts';
import {
  CHANNEL_POSTS,
  DIRECT_CHATS,
  HIKE,
  LATEST_MESSAGES,
  NEIGHBOURS,
  TEXT_STYLES,
  TOPICS,
} from './texts.ts';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const LONG_HISTORY = 300;

export async function seedChats(tools: DemoTools) {
  const { core, people, password } = tools;
  const start = core.clock.now();
  /** Moves the clock: everything that follows happens this many days ago. */
  const daysAgo = (days: number) => core.clock.set(start - days * DAY_MS);

  daysAgo(200);
  const accounts: Account[] = [];
  for (const [index, { privacy: _privacy, ...options }] of PEOPLE.entries()) {
    const phone = `7999000000${index + 1}`;
    const { userId } = await people.create({ ...options, phone, password });
    // One user has no avatar, as is common.
    if (index !== 4) setAvatar(core, userId, generateAvatar(index + 1, 96), generateAvatar(index + 1, 400));
    accounts.push(findAccount(core, userId)!);
  }

  const { ask, getId, say, openDirect, openGroup, readAll } = createDemoActions(tools, accounts);
  /** Writes a conversation of two people, 90 s between messages. "-" starts a line of the first person. */
  async function writeDialogue(chatId: string, [me, other]: [number, number], lines: string) {
    for (const line of lines.split('\n')) {
      core.clock.set(core.clock.now() + 90_000);
      await say(line.startsWith('-') ? me : other, chatId, line.slice(2));
    }
  }
  for (const [index, { privacy }] of PEOPLE.entries()) {
    for (const [field, value] of Object.entries(privacy ?? {})) {
      await ask(index, 'PATCH', '/users/me/privacy', { [field]: value });
    }
  }
  for (const friend of [1, 2, 3]) {
    await ask(0, 'POST', `/contacts/${getId(friend)}`);
    await ask(friend, 'POST', `/contacts/${getId(0)}`);
  }
  await ask(0, 'POST', `/contacts/${getId(5)}`);

  const withIgor = await openDirect(0, 1);
  for (let written = 0, index = 0; written < LONG_HISTORY; index += 1) {
    const lines = DIRECT_CHATS[index % DIRECT_CHATS.length]!;
    daysAgo(180 - (written / LONG_HISTORY) * 178);
    await writeDialogue(withIgor, [0, 1], lines);
    written += lines.split('\n').length;
  }

  daysAgo(40);
  const withPyotr = await openDirect(4, 0);
  await writeDialogue(
    withPyotr,
    [0, 4],
    '+ Марина, добрый день! Ключи от подвала у меня\n- Спасибо, зайду в субботу',
  );
  await readAll(0, withPyotr);
  await ask(0, 'PATCH', `/conversations/${withPyotr}/prefs`, { archived: true, muted: true });

  daysAgo(12);
  const channel = await openGroup(
    3,
    'Тропы рядом',
    [],
    { isChannel: true, channelUsername: 'tropy_ryadom' },
    { isOpen: true, discussionsEnabled: true },
  );
  await ask(0, 'POST', `/conversations/${channel}/join`);
  for (const post of CHANNEL_POSTS) {
    core.clock.set(core.clock.now() + DAY_MS);
    const messageId = await say(3, channel, post);
    if (post !== CHANNEL_POSTS[0]) continue;
    const { conversationId } = await ask(
      0,
      'POST',
      `/conversations/${channel}/messages/${messageId}/discussion`,
    );
    await say(0, conversationId, 'Прошла вокруг озера за два часа. Подтверждаю: легко!');
    await say(3, conversationId, 'Рад, что понравилось');
  }

  daysAgo(6);
  const neighbours = await openGroup(4, 'Соседи, дом 7', [0, 5], {}, { isOpen: true });
  for (const [person, text] of NEIGHBOURS) {
    core.clock.set(core.clock.now() + HOUR_MS);
    await say(person, neighbours, text);
  }
  await readAll(0, neighbours);
  await ask(0, 'PATCH', `/conversations/${neighbours}/prefs`, { muted: true });

  daysAgo(4);
  const studio = await ask(0, 'POST', '/spaces', {});
  await ask(0, 'PATCH', `/spaces/${studio.id}`, {
    nameCiphertext: spaceStub(studio.id, 'Студия «Север»'),
    nameCryptoFormat: 'STUB_V1',
  });
  const plans = await openGroup(0, 'Планы съёмок', [], { spaceId: studio.id });
  await say(0, plans, 'В четверг снимаем старый мост, сбор в семь утра');
  await ask(0, 'POST', `/spaces/${studio.id}/members`, { userId: getId(1) });
  const club = await ask(2, 'POST', '/spaces', {});
  await ask(2, 'PATCH', `/spaces/${club.id}`, {
    nameCiphertext: spaceStub(club.id, 'Книжный клуб'),
    nameCryptoFormat: 'STUB_V1',
  });
  const { token } = await ask(2, 'GET', `/spaces/${club.id}/invite-link`);
  await ask(0, 'POST', `/space-invite-links/${token}/accept`);

  const guild = await ask(3, 'POST', '/spaces', {});
  await ask(3, 'PATCH', `/spaces/${guild.id}`, {
    nameCiphertext: spaceStub(guild.id, 'Акварельный кружок'),
    nameCryptoFormat: 'STUB_V1',
  });
  await ask(3, 'POST', `/spaces/${guild.id}/members`, { userId: getId(0) });

  daysAgo(3);
  const repair = await openGroup(0, 'Ремонт на даче', [1, 4], {}, { topicsEnabled: true });
  for (const [title, iconEmoji, text] of TOPICS) {
    const { topic } = await ask(0, 'POST', `/conversations/${repair}/topics`, {
      titleCiphertext: topicStub(repair, title),
      iconEmoji,
    });
    await say(0, repair, text, { threadId: topic.id });
  }
  const diary = await openGroup(0, 'Дневник мостов', [1], { isChannel: true });
  await say(0, diary, 'Сегодня мост был в тумане. Снимки выложу вечером');
  const cinema = await openGroup(0, 'Кино по пятницам', [2], {}, { isOpen: true, joinRequestsEnabled: true });
  await say(2, cinema, 'В эту пятницу смотрим старую комедию');
  await ask(5, 'POST', `/conversations/${cinema}/join`);

  daysAgo(2);
  const saved = (await ask(0, 'GET', '/conversations/saved')).conversation.id;
  await say(0, saved, TEXT_STYLES);

  const hike = await openGroup(0, 'Поход в Карелию', [1, 2, 3]);
  for (const [person, text] of HIKE) {
    core.clock.set(core.clock.now() + 40 * 60_000);
    await say(person, hike, text);
  }
  await ask(0, 'PATCH', `/conversations/${hike}/prefs`, { pinned: true });

  core.clock.set(start - 3 * HOUR_MS);
  const withSonya = await openDirect(2, 0);
  await writeDialogue(
    withSonya,
    [0, 2],
    '+ Спасибо за чайник! 🫖\n+ Он свистит на две ноты\n+ Приходи вечером на чай?',
  );

  core.clock.set(start - 20 * 60_000);
  await readAll(0, withIgor);
  await writeDialogue(withIgor, [0, 1], LATEST_MESSAGES);
  await readAll(1, withIgor); // a reply implies that everything was read

  const news = await openGroup(
    3,
    'Kestrup',
    [],
    { isChannel: true, channelUsername: 'kestrup_news' },
    { isOpen: true },
  );
  await say(3, news, 'Здесь мы рассказываем, что нового в приложении');
  // From now on no one can add her to groups: she gets invite links instead.
  await ask(5, 'PATCH', '/users/me/privacy', { groupInvites: 'NOBODY' });

  for (const [index, { id }] of accounts.entries()) {
    core.clock.set(start - [2, 26, 190, 1500, 9000, 60][index]! * 60_000);
    updateLastSeen(core, id);
  }
}
