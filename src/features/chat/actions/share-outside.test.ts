import { expect, test } from 'vitest';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { settings } from '@/settings';
import { formatShareText } from './share-outside';

const LINK = `${settings.shortLinkSite}/@tropy`;

const OPEN = { isOpen: true, channelUsername: 'tropy' };
const PRIVATE = { isOpen: false, channelUsername: 'tropy' };
const UNNAMED = { isOpen: true, channelUsername: null };

test.each([
  ['[b]Озеро[/b] открыто', OPEN, `Озеро открыто\n\n${LINK}`],
  ['Озеро открыто', UNNAMED, 'Озеро открыто'],
  ['Озеро открыто', PRIVATE, 'Озеро открыто'],
  [null, OPEN, LINK],
  [null, UNNAMED, ''],
])('sharing the post %j of the channel %j gives other apps %j', (renderText, channel, expected) => {
  const row = { renderText, attachments: [] } as unknown as MessageRow;
  expect(formatShareText(row, channel as ConversationDetail)).toBe(expected);
});
