/** Bots send messages the same way people do, so blocks, rights and keys apply to them too. */
import { randomUUID } from 'node:crypto';
import { activeKey } from '../core/chat-keys.ts';
import type { Core } from '../core/core.ts';
import { type BotReplies, withButtons } from '../demo/bots/program.ts';
import { messageStub } from '../demo/stub-text.ts';
import { type Chat, memberIds } from './chats.ts';
import { mayWrite } from './messages-rights.ts';
import { storeMessage } from './messages-store.ts';

interface Place {
  chat: Chat;
  threadId: string | null;
  replyToMessageId?: string | null;
  /** The bot was called into a chat that it is not a member of. */
  isGuest?: boolean;
}

const WORD_MS = 50;

export function createBotReplies(core: Core, botId: string, place: Place): BotReplies {
  const { chat, threadId } = place;
  const draftId = randomUUID();
  const draft = (text: string) => {
    const payload = { conversationId: chat.id, senderId: botId, draftId, threadId, text };
    core.events.sendToAccounts(memberIds(core, chat.id), 'message.draft', payload);
  };
  const say: BotReplies['say'] = (text, buttons) => {
    sendBotMessage(core, { ...place, senderId: botId }, withButtons(text, buttons));
  };
  return {
    say,
    async write(text) {
      let written = '';
      for (const word of text.split(/(?<= )/)) {
        written += word;
        if (core.isClosed || !maySpeak(core, botId, place)) break;
        draft(written);
        await new Promise((resolve) => setTimeout(resolve, WORD_MS));
      }
      if (core.isClosed) return;
      if (maySpeak(core, botId, place)) say(text);
      else draft('');
    },
  };
}

/** Sends a message on behalf of a bot, or of a user whose assistant replies. */
export function sendBotMessage(
  core: Core,
  sender: Place & { senderId: string; viaBotUserId?: string; viaBotKind?: 'secretary' },
  text: string,
) {
  const { chat, isGuest, ...fields } = sender;
  if (!maySpeak(core, sender.senderId, sender)) return;
  storeMessage(core, chat, {
    ...fields,
    clientMessageId: randomUUID(),
    cryptoFormat: 'STUB_V1',
    ciphertext: messageStub(chat.id, text),
  });
}

/** Bots have no devices, so they cannot write in a chat with a key. */
function maySpeak(core: Core, senderId: string, { chat, isGuest }: Place) {
  return !activeKey(core, chat.id) && (isGuest || mayWrite(core, chat.id, senderId));
}
