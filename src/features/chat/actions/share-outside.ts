import { channelLink } from '@/features/groups/forms/channel-names';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { shareText } from '@/platform/links';
import { toast } from '@/store/toast';
import { getTextOrTranscript } from './copy';

/** Returns a post's text for other apps, with a link to its channel unless that is private. May be empty. */
export const formatShareText = (row: MessageRow, detail: ConversationDetail | null): string =>
  [
    getTextOrTranscript(row).trim(),
    detail?.isOpen && detail.channelUsername && channelLink(detail.channelUsername),
  ]
    .filter(Boolean)
    .join('\n\n');

export function shareMessageOutside(row: MessageRow, detail: ConversationDetail | null) {
  shareText(formatShareText(row, detail)).then(
    (result) => result === 'copied' && toast('Текст скопирован'),
    () => {}, // nothing was shared, as the user can see
  );
}
