import { type MessageKind, messageKind } from '@/model/message-content';
import type { MessageRow } from '@/model/types/timeline';
import type { MessageRenderer } from '../bubble/message-renderer';
import { botDraftRenderer, isBeingWritten } from './bot-draft';
import { callRenderer } from './call';
import { contactRenderer } from './contact';
import { filesRenderer } from './files';
import { gifRenderer } from './gif';
import { locationRenderer } from './location';
import { noticeRenderer } from './notice';
import { pollRenderer } from './poll';
import { stickerRenderer } from './sticker';
import { textRenderer } from './text';

const RENDERERS: Record<MessageKind, MessageRenderer> = {
  text: textRenderer,
  notice: noticeRenderer,
  call: callRenderer,
  attachments: filesRenderer,
  poll: pollRenderer,
  feedQuote: textRenderer,
  contact: contactRenderer,
  gifLink: gifRenderer,
  sticker: stickerRenderer,
  location: locationRenderer,
  botMarkup: textRenderer,
};

export const getMessageRenderer = (row: MessageRow): MessageRenderer =>
  isBeingWritten(row) ? botDraftRenderer : RENDERERS[messageKind(row)];
