/** A group planning a party: polls, a contact, locations, a link, pins, and a scheduled message. */
import { randomUUID } from 'node:crypto';
import { createDemoActions, type DemoTools, findPeople } from './demo-actions.ts';
import { messageStub } from './stub-text.ts';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

const card = (tag: string, value: object) => ` ${tag} ${JSON.stringify(value)}`;
export const poll = (question: string, options: string[], multiple = 0) =>
  card('POLL1', { q: question, o: options.map((text) => ({ t: text })), m: multiple, n: 1 });

interface Step {
  person: number;
  text: string;
  /** Who chose which options. */
  votes?: [person: number, ...options: number[]][];
  isClosed?: boolean;
  isPinned?: boolean;
}

const STEPS: Step[] = [
  { person: 5, text: 'Соседи, в субботу накрываем столы во дворе. Приходите с детьми!', isPinned: true },
  {
    person: 5,
    text: poll('В котором часу начинаем?', ['В два', 'В четыре', 'В шесть']),
    votes: [
      [0, 1],
      [2, 1],
      [3, 2],
      [5, 1],
    ],
    isClosed: true,
  },
  {
    person: 0,
    text: poll('Кто что принесёт?', ['Пирог', 'Салат', 'Лимонад', 'Гитару'], 1),
    votes: [
      [0, 0, 2],
      [3, 3],
      [5, 1],
    ],
    isPinned: true,
  },
  { person: 3, text: 'Столы и скамейки даёт напрокат Антон, я договорился' },
  {
    person: 3,
    text: card('CONTACT1', {
      n: 'Антон Скамейкин',
      p: ['+7 999 000-55-44'],
      e: ['anton@example.com'],
      o: 'Прокат «Лавочка»',
    }),
  },
  {
    person: 5,
    text: card('LOC1', { la: 59.938784, lo: 30.314997, a: 'Двор дома 7, вход через арку' }),
    isPinned: true,
  },
  { person: 3, text: card('LOC1', { la: 59.945933, lo: 30.320045 }) },
  { person: 3, text: 'Это склад Антона. А после праздника едем сюда: https://example.com/lake' },
];

export async function seedCards(tools: DemoTools) {
  const { core } = tools;
  const accounts = findPeople(tools);
  if (!accounts[0] || !accounts[5]) return;
  const { ask, say, isMember, openGroup, readAll } = createDemoActions(tools, accounts);
  const start = core.clock.now();
  core.clock.set(start - 90 * MINUTE_MS);
  const chatId = await openGroup(5, 'Праздник во дворе', [0, 2, 3]);
  const chat = `/conversations/${chatId}`;
  for (const { person, text, votes = [], isClosed, isPinned } of STEPS) {
    core.clock.set(core.clock.now() + 8 * MINUTE_MS);
    if (!isMember(person, chatId)) continue;
    const messageId = await say(person, chatId, text);
    const react = (voter: number, emoji: string, attachmentId: string) =>
      ask(voter, 'PUT', `${chat}/messages/${messageId}/reactions`, { emoji, attachmentId });
    for (const [voter, ...options] of votes.filter(([voter]) => isMember(voter, chatId))) {
      for (const option of options) await react(voter, '✅', `poll:${option}`);
    }
    if (isClosed) await react(person, '🛑', 'poll:closed');
    if (isPinned) await ask(5, 'POST', `${chat}/pin`, { messageId });
  }
  core.clock.set(start);
  if (!isMember(0, chatId)) return;
  await readAll(0, chatId);
  await ask(0, 'POST', `${chat}/scheduled-messages`, {
    clientMessageId: randomUUID(),
    ciphertext: messageStub(chatId, 'Доброе утро! Кто поможет вынести столы?'),
    cryptoFormat: 'STUB_V1',
    trigger: 'AT_TIME',
    scheduledAt: new Date(start + DAY_MS).toISOString(),
  });
}
