import { expect, test } from 'vitest';
import type { BotInfo } from '@/model/types/bots';
import { listOfferedCommands } from './bot-commands';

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
  ['a chat with one bot in a space', [anna], { type: 'direct', spaceId: 'team' }, '/all /shared'],
  ['a group', [anna], { type: 'group', myRole: 'MEMBER' }, '/all /group'],
  [
    'an admin of a group with two bots',
    [anna, boris],
    { type: 'group', myRole: 'ADMIN' },
    '/all@anna_bot /group@anna_bot /lead@anna_bot /all@boris_bot',
  ],
] as const)('the composer offers the commands for %s', (_, bots, chat, expected) => {
  expect(
    listOfferedCommands(bots, chat)
      .map(({ send }) => send)
      .join(' '),
  ).toBe(expected);
});
