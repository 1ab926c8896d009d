import { type MessageKind, messageKind } from '@/model/message-content';
import type { MessageRow } from '@/model/types/timeline';
import type { ContentView } from '../bubble/content-view';
import { draftView, isBeingWritten } from './bot-draft';
import { callView } from './call';
import { contactView } from './contact';
import { filesView } from './files';
import { gifView } from './gif';
import { locationView } from './location';
import { noticeView } from './notice';
import { pollView } from './poll';
import { stickerView } from './sticker';
import { textView } from './text';

const VIEWS: Record<MessageKind, ContentView> = {
  text: textView,
  notice: noticeView,
  call: callView,
  attachments: filesView,
  poll: pollView,
  feedQuote: textView,
  contact: contactView,
  gifLink: gifView,
  sticker: stickerView,
  location: locationView,
  botMarkup: textView,
};

export const contentView = (row: MessageRow): ContentView =>
  isBeingWritten(row) ? draftView : VIEWS[messageKind(row)];
