import { expect, test, vi } from 'vitest';
import type { BotInfo } from '@/model/types/bots';
import type { MessageRow } from '@/model/types/timeline';
import { offeredCommands } from './commands';

vi.mock('@/store/message-store', () => ({ useMessageStore: {} }));
const { decidingRow } = await import('./reply-keyboard');

const keyboard = { rows: [[{ text: 'Да', webApp: null }]], resize: false, placeholder: null };
const said = { isOwn: false, botMarkup: null } as MessageRow;
const own = { isOwn: true } as MessageRow;
const offers = { ...said, botMarkup: { reply: { ...keyboard, oneTime: false } } } as MessageRow;
const asksOnce = { ...said, botMarkup: { reply: { ...keyboard, oneTime: true } } } as MessageRow;
const removes = { ...said, botMarkup: { reply: null, removeReply: true } } as MessageRow;

test.each([
  ['nothing that tells', [own, said, { ...offers, isDeleted: true }], undefined],
  ['an older keyboard', [own, said, offers, removes], offers],
  ['a removal after it', [said, removes, offers], null],
  ['a question for one answer', [said, asksOnce], asksOnce],
  ['its answer', [own, asksOnce, offers], null],
])('%s decides which keyboard is in force', (_what, rows, deciding) => {
  expect(decidingRow(rows)).toBe(deciding);
});

const bot = (username: string, commands: Record<string, string[] | undefined>): BotInfo => ({
  username,
  commands: Object.entries(commands).map(([command, scopes]) => ({ command, description: '', scopes })),
});
const anna = bot('anna_bot', {
  all: undefined,
  direct: ['private'],
  shared: ['private', 'space'],
  group: ['group'],
  lead: ['group_admins'],
});
const boris = bot('boris_bot', { all: [] });

test.each([
  ['a chat with one bot', [anna], { type: 'direct' }, '/all /direct /shared'],
  ['one within a space', [anna], { type: 'direct', spaceId: 'team' }, '/all /shared'],
  ['a group', [anna], { type: 'group', myRole: 'MEMBER' }, '/all /group'],
  [
    'a group of two bots, to who leads it',
    [anna, boris],
    { type: 'group', myRole: 'ADMIN' },
    '/all@anna_bot /group@anna_bot /lead@anna_bot /all@boris_bot',
  ],
] as const)('in %s the commands are those for it', (_where, bots, chat, sent) => {
  expect(
    offeredCommands(bots, chat)
      .map(({ send }) => send)
      .join(' '),
  ).toBe(sent);
});
