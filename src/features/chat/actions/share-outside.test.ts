import { expect, test } from 'vitest';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { settings } from '@/settings';
import { formatShareText } from './share-outside';

const LINK = `${settings.shortLinkSite}/@tropy`;

test.each([
  ['[b]Озеро[/b] открыто', 'tropy', `Озеро открыто\n\n${LINK}`],
  ['Озеро открыто', null, 'Озеро открыто'],
  [null, 'tropy', LINK],
  [null, null, ''],
  ['Озеро открыто', 'tropy', 'Озеро открыто', false],
])(
  'sharing the post %j of the channel %j gives other apps %j',
  (renderText, channelUsername, expected, isOpen = true) => {
    const row = { renderText, attachments: [] } as unknown as MessageRow;
    expect(formatShareText(row, { channelUsername, isOpen } as ConversationDetail)).toBe(expected);
  },
);
