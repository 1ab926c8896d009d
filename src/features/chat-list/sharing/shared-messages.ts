import { prepareForSend } from '@/features/media/picking/prepare';
import { getAttachmentKind, type StagedAttachment } from '@/features/media/picking/staged-files';
import { plainMarkup } from '@/model/markup';
import type { SharedMediaItem } from '@/platform/share-intent-types';
import type { MessageForChats } from '@/store/send-to-chats';

const MAX_FILES_PER_MESSAGE = 10;

/** The text goes with the first files and is taken literally: other apps do not use our markup. */
export function createSharedMessages(text: string, items: readonly SharedMediaItem[]): MessageForChats[] {
  const markup = plainMarkup(text);
  const messages: MessageForChats[] = [];
  for (let start = 0; start < items.length; start += MAX_FILES_PER_MESSAGE) {
    const batch = items.slice(start, start + MAX_FILES_PER_MESSAGE);
    // Staged separately for each chat, which sends, and may change, its own copies.
    messages.push({ text: start ? '' : markup, files: () => prepareForSend(batch.map(toStagedAttachment)) });
  }
  return messages.length > 0 ? messages : [{ text: markup }];
}

const toStagedAttachment = ({ uri, mimeType, name }: SharedMediaItem): StagedAttachment => ({
  uri,
  mime: mimeType,
  name,
  kind: getAttachmentKind(mimeType, name),
});
