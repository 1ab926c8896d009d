/** Bots send messages the same way people do, so blocks, rights and keys apply to them too. */
import { randomUUID } from 'node:crypto';
import { findActiveKey } from '../core/chat-keys.ts';
import type { Core } from '../core/core.ts';
import { type BotReplies, withButtons } from '../demo/bots/program.ts';
import { messageStub } from '../demo/stub-text.ts';
import { type Chat, listMemberIds } from './chats.ts';
import { canWrite } from './messages-rights.ts';
import { storeMessage } from './messages-store.ts';

interface ReplyTarget {
  chat: Chat;
  threadId: string | null;
  replyToMessageId?: string | null;
  /** The bot was called into a chat that it is not a member of. */
  isGuest?: boolean;
}

const WORD_DELAY_MS = 50;

export function createBotReplies(core: Core, botId: string, target: ReplyTarget): BotReplies {
  const { chat, threadId } = target;
  const draftId = randomUUID();
  const sendDraft = (text: string) => {
    const payload = { conversationId: chat.id, senderId: botId, draftId, threadId, text };
    core.events.sendToAccounts(listMemberIds(core, chat.id), 'message.draft', payload);
  };
  const send: BotReplies['send'] = (text, buttons) => {
    sendBotMessage(core, target, { senderId: botId }, withButtons(text, buttons));
  };
  return {
    send,
    async stream(text) {
      let draftText = '';
      for (const word of text.split(/(?<= )/)) {
        draftText += word;
        if (core.isClosed || !canSend(core, botId, target)) break;
        sendDraft(draftText);
        await new Promise((resolve) => setTimeout(resolve, WORD_DELAY_MS));
      }
      if (core.isClosed) return;
      if (canSend(core, botId, target)) send(text);
      else sendDraft(''); // removes the draft from the chat
    },
  };
}

/** Sends a message on behalf of a bot, or of a user whose assistant replies. */
export function sendBotMessage(
  core: Core,
  target: ReplyTarget,
  sender: { senderId: string; viaBotUserId?: string; viaBotKind?: 'secretary' },
  text: string,
) {
  if (!canSend(core, sender.senderId, target)) return;
  const { chat, threadId, replyToMessageId } = target;
  storeMessage(core, chat, {
    ...sender,
    threadId,
    replyToMessageId,
    clientMessageId: randomUUID(),
    cryptoFormat: 'STUB_V1',
    ciphertext: messageStub(chat.id, text),
  });
}

/** Bots have no devices, so they cannot write in a chat with a key. */
function canSend(core: Core, senderId: string, { chat, isGuest }: ReplyTarget) {
  return !findActiveKey(core, chat.id) && (isGuest || canWrite(core, chat.id, senderId));
}
