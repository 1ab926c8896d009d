/** The demo users, and the chats, channels and spaces they have written in. */
import { type Account, findAccount, setAvatar } from '../core/accounts.ts';
import { updateLastSeen } from '../core/presence.ts';
import {
  createDemoActions,
  type DemoTools,
  IGOR,
  LENA,
  MARINA,
  PEOPLE,
  PYOTR,
  SONYA,
  TIMUR,
} from './demo-actions.ts';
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
const LONG_HISTORY_MESSAGES = 300;
/** How long ago each of PEOPLE was last online. */
const LAST_SEEN_MINUTES = [2, 26, 190, 1500, 9000, 60];

export async function seedChats(tools: DemoTools) {
  const { core, people, password } = tools;
  const start = core.clock.now();
  /** Everything that follows happens this many days ago. */
  const setClockBack = (days: number) => core.clock.set(start - days * DAY_MS);

  setClockBack(200);
  const accounts: Account[] = [];
  for (const [index, { privacy: _privacy, ...options }] of PEOPLE.entries()) {
    const phone = `7999000000${index + 1}`;
    const { userId } = await people.create({ ...options, phone, password });
    // One user has no avatar, as is common.
    if (index !== PYOTR)
      setAvatar(core, userId, generateAvatar(index + 1, 256), generateAvatar(index + 1, 400));
    accounts.push(findAccount(core, userId)!);
  }

  const { request, getId, say, openDirect, openGroup, markAllRead } = createDemoActions(tools, accounts);
  /** Writes a conversation of two people, 90 s between messages. "-" starts a line of the first person. */
  async function writeDialogue(chatId: string, [first, second]: [number, number], lines: string) {
    for (const line of lines.split('\n')) {
      core.clock.set(core.clock.now() + 90_000);
      await say(line.startsWith('-') ? first : second, chatId, line.slice(2));
    }
  }
  for (const [index, { privacy }] of PEOPLE.entries()) {
    for (const [field, value] of Object.entries(privacy ?? {})) {
      await request(index, 'PATCH', '/users/me/privacy', { [field]: value });
    }
  }
  for (const friend of [IGOR, SONYA, TIMUR]) {
    await request(MARINA, 'POST', `/contacts/${getId(friend)}`);
    await request(friend, 'POST', `/contacts/${getId(MARINA)}`);
  }
  await request(MARINA, 'POST', `/contacts/${getId(LENA)}`);

  const withIgor = await openDirect(MARINA, IGOR);
  for (let written = 0, index = 0; written < LONG_HISTORY_MESSAGES; index += 1) {
    const lines = DIRECT_CHATS[index % DIRECT_CHATS.length]!;
    setClockBack(180 - (written / LONG_HISTORY_MESSAGES) * 178); // from 180 to 2 days ago
    await writeDialogue(withIgor, [MARINA, IGOR], lines);
    written += lines.split('\n').length;
  }

  setClockBack(40);
  const withPyotr = await openDirect(PYOTR, MARINA);
  await writeDialogue(
    withPyotr,
    [MARINA, PYOTR],
    '+ Марина, здравствуйте! Ключи от подвала у меня\n- Спасибо, зайду в субботу',
  );
  await markAllRead(MARINA, withPyotr);
  await request(MARINA, 'PATCH', `/conversations/${withPyotr}/prefs`, { archived: true, muted: true });

  setClockBack(12);
  const channel = await openGroup(TIMUR, 'Тропы рядом', [], {
    isChannel: true,
    channelUsername: 'tropy_ryadom',
    settings: { isOpen: true, discussionsEnabled: true },
  });
  await request(MARINA, 'POST', `/conversations/${channel}/join`);
  for (const post of CHANNEL_POSTS) {
    core.clock.set(core.clock.now() + DAY_MS);
    const messageId = await say(TIMUR, channel, post);
    if (post !== CHANNEL_POSTS[0]) continue;
    const { conversationId } = await request(
      MARINA,
      'POST',
      `/conversations/${channel}/messages/${messageId}/discussion`,
    );
    await say(MARINA, conversationId, 'Прошла вокруг озера за два часа. Подтверждаю: легко!');
    await say(TIMUR, conversationId, 'Рад, что понравилось');
  }

  setClockBack(6);
  const neighbours = await openGroup(PYOTR, 'Соседи, дом 7', [MARINA, LENA], { settings: { isOpen: true } });
  for (const [person, text] of NEIGHBOURS) {
    core.clock.set(core.clock.now() + HOUR_MS);
    await say(person, neighbours, text);
  }
  await markAllRead(MARINA, neighbours);
  await request(MARINA, 'PATCH', `/conversations/${neighbours}/prefs`, { muted: true });

  setClockBack(4);
  const studio = await request(MARINA, 'POST', '/spaces', {});
  await request(MARINA, 'PATCH', `/spaces/${studio.id}`, {
    nameCiphertext: spaceStub(studio.id, 'Студия «Север»'),
    nameCryptoFormat: 'STUB_V1',
  });
  const plans = await openGroup(MARINA, 'Планы съёмок', [], { spaceId: studio.id });
  await say(MARINA, plans, 'В четверг снимаем старый мост, сбор в семь утра');
  await request(MARINA, 'POST', `/spaces/${studio.id}/members`, { userId: getId(IGOR) });
  const club = await request(SONYA, 'POST', '/spaces', {});
  await request(SONYA, 'PATCH', `/spaces/${club.id}`, {
    nameCiphertext: spaceStub(club.id, 'Книжный клуб'),
    nameCryptoFormat: 'STUB_V1',
  });
  const { token } = await request(SONYA, 'GET', `/spaces/${club.id}/invite-link`);
  await request(MARINA, 'POST', `/space-invite-links/${token}/accept`);

  const paintingClub = await request(TIMUR, 'POST', '/spaces', {});
  await request(TIMUR, 'PATCH', `/spaces/${paintingClub.id}`, {
    nameCiphertext: spaceStub(paintingClub.id, 'Акварельный кружок'),
    nameCryptoFormat: 'STUB_V1',
  });
  await request(TIMUR, 'POST', `/spaces/${paintingClub.id}/members`, { userId: getId(MARINA) });

  setClockBack(3);
  const repair = await openGroup(MARINA, 'Ремонт на даче', [IGOR, PYOTR], {
    settings: { topicsEnabled: true },
  });
  for (const [title, iconEmoji, text] of TOPICS) {
    const { topic } = await request(MARINA, 'POST', `/conversations/${repair}/topics`, {
      titleCiphertext: topicStub(repair, title),
      iconEmoji,
    });
    await say(MARINA, repair, text, { threadId: topic.id });
  }
  const diary = await openGroup(MARINA, 'Дневник мостов', [IGOR], { isChannel: true });
  await say(MARINA, diary, 'Сегодня мост был в тумане. Снимки выложу вечером');
  const cinema = await openGroup(MARINA, 'Кино по пятницам', [SONYA], {
    settings: { isOpen: true, joinRequestsEnabled: true },
  });
  await say(SONYA, cinema, 'В эту пятницу смотрим старую комедию');
  await request(LENA, 'POST', `/conversations/${cinema}/join`);

  setClockBack(2);
  const saved = (await request(MARINA, 'GET', '/conversations/saved')).conversation.id;
  await say(MARINA, saved, TEXT_STYLES);

  const hike = await openGroup(MARINA, 'Поход в Карелию', [IGOR, SONYA, TIMUR]);
  for (const [person, text] of HIKE) {
    core.clock.set(core.clock.now() + 40 * 60_000);
    await say(person, hike, text);
  }
  await request(MARINA, 'PATCH', `/conversations/${hike}/prefs`, { pinned: true });

  core.clock.set(start - 3 * HOUR_MS);
  const withSonya = await openDirect(SONYA, MARINA);
  await writeDialogue(
    withSonya,
    [MARINA, SONYA],
    '+ Спасибо за чайник! 🫖\n+ Он свистит на две ноты\n+ Приходи вечером на чай?',
  );

  core.clock.set(start - 20 * 60_000);
  await markAllRead(MARINA, withIgor);
  await writeDialogue(withIgor, [MARINA, IGOR], LATEST_MESSAGES);
  await markAllRead(IGOR, withIgor); // a reply implies that everything was read

  const news = await openGroup(TIMUR, 'Kestrup', [], {
    isChannel: true,
    channelUsername: 'kestrup_news',
    settings: { isOpen: true },
  });
  await say(TIMUR, news, 'Здесь мы рассказываем, что нового в приложении');
  // From now on no one can add Lena to groups: she gets invite links instead.
  await request(LENA, 'PATCH', '/users/me/privacy', { groupInvites: 'NOBODY' });

  for (const [index, { id }] of accounts.entries()) {
    core.clock.set(start - LAST_SEEN_MINUTES[index]! * 60_000);
    updateLastSeen(core, id);
  }
}
