/** A group planning a party: polls, a contact, locations, a link, pins, and a scheduled message. */
import { randomUUID } from 'node:crypto';
import { createDemoActions, type DemoTools, findPeople, LENA, MARINA, SONYA, TIMUR } from './demo-actions.ts';
import { messageStub } from './stub-text.ts';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

const card = (tag: string, value: object) => ` ${tag} ${JSON.stringify(value)}`;
export const poll = (question: string, options: string[], { isMultipleChoice = false } = {}) =>
  card('POLL1', {
    q: question,
    o: options.map((text) => ({ t: text })),
    m: isMultipleChoice ? 1 : 0,
    n: 1, // shows who voted
  });

interface Step {
  person: number;
  text: string;
  /** Who chose which options. */
  votes?: [person: number, ...options: number[]][];
  isClosed?: boolean;
  isPinned?: boolean;
}

const STEPS: Step[] = [
  { person: LENA, text: 'Соседи, в субботу накрываем столы во дворе. Приходите с детьми!', isPinned: true },
  {
    person: LENA,
    text: poll('В котором часу начинаем?', ['В два', 'В четыре', 'В шесть']),
    votes: [
      [MARINA, 1],
      [SONYA, 1],
      [TIMUR, 2],
      [LENA, 1],
    ],
    isClosed: true,
  },
  {
    person: MARINA,
    text: poll('Кто что принесёт?', ['Пирог', 'Салат', 'Лимонад', 'Гитару'], { isMultipleChoice: true }),
    votes: [
      [MARINA, 0, 2],
      [TIMUR, 3],
      [LENA, 1],
    ],
    isPinned: true,
  },
  { person: TIMUR, text: 'Столы и скамейки даёт напрокат Антон, я договорился' },
  {
    person: TIMUR,
    text: card('CONTACT1', {
      n: 'Антон Скамейкин',
      p: ['+7 999 000-55-44'],
      e: ['anton@example.com'],
      o: 'Прокат «Лавочка»',
    }),
  },
  {
    person: LENA,
    text: card('LOC1', { la: 59.938784, lo: 30.314997, a: 'Двор дома 7, вход через арку' }),
    isPinned: true,
  },
  { person: TIMUR, text: card('LOC1', { la: 59.945933, lo: 30.320045 }) },
  { person: TIMUR, text: 'Это склад Антона. А после праздника едем сюда: https://example.com/lake' },
];

export async function seedCards(tools: DemoTools) {
  const { core } = tools;
  const accounts = findPeople(tools);
  if (!accounts[MARINA] || !accounts[LENA]) return;
  const { request, say, isMember, openGroup, markAllRead } = createDemoActions(tools, accounts);
  const start = core.clock.now();
  core.clock.set(start - 90 * MINUTE_MS);
  const chatId = await openGroup(LENA, 'Праздник во дворе', [MARINA, SONYA, TIMUR]);
  const chat = `/conversations/${chatId}`;
  for (const { person, text, votes = [], isClosed, isPinned } of STEPS) {
    core.clock.set(core.clock.now() + 8 * MINUTE_MS);
    if (!isMember(person, chatId)) continue;
    const messageId = await say(person, chatId, text);
    const react = (voter: number, emoji: string, attachmentId: string) =>
      request(voter, 'PUT', `${chat}/messages/${messageId}/reactions`, { emoji, attachmentId });
    for (const [voter, ...options] of votes.filter(([voter]) => isMember(voter, chatId))) {
      for (const option of options) await react(voter, '✅', `poll:${option}`);
    }
    if (isClosed) await react(person, '🛑', 'poll:closed');
    if (isPinned) await request(LENA, 'POST', `${chat}/pin`, { messageId });
  }
  core.clock.set(start);
  if (!isMember(MARINA, chatId)) return;
  await markAllRead(MARINA, chatId);
  await request(MARINA, 'POST', `${chat}/scheduled-messages`, {
    clientMessageId: randomUUID(),
    ciphertext: messageStub(chatId, 'Доброе утро! Кто поможет вынести столы?'),
    cryptoFormat: 'STUB_V1',
    trigger: 'AT_TIME',
    scheduledAt: new Date(start + DAY_MS).toISOString(),
  });
}
