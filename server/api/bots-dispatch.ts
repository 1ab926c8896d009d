/**
 * Delivers users' messages to the bots they are meant for, and to the assistants of the recipients. Bots and
 * assistants reply only to people: two of them would never stop.
 */
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { isPermitted } from '../core/errors.ts';
import { readMessageStub } from '../demo/stub-text.ts';
import { type Bot, checkMayUseBot, programOf } from './bots-access.ts';
import { createBotReplies, sendBotMessage } from './bots-replies.ts';
import { type Chat, findChat, memberIds } from './chats.ts';
import type { StoredMessage } from './messages-envelopes.ts';
import { moveReadMark } from './messages-read.ts';
import { findMessage } from './messages-store.ts';
import { listAssistants } from './secretaries.ts';

/** Simulates the delay of a remote bot. */
const THINKING_MS = 150;

interface Heard {
  core: Core;
  chat: Chat;
  message: StoredMessage & { senderId: string };
  text: string;
}

export function notifyBots(core: Core, { id, conversationId }: StoredMessage) {
  listen(core, conversationId, id, (heard) => {
    for (const userId of memberIds(core, conversationId)) {
      const bot = findAccount(core, userId);
      if (bot?.isBot && (heard.chat.kind === 'direct' || isMeantFor(heard, bot))) answer(heard, bot);
    }
    if (heard.message.viaBotKind !== 'secretary') letAssistantsAnswer(heard);
  });
}

/** Members already have the message. In comments a bot is a guest, even if it has written there before. */
export function notifyGuestBot(core: Core, { id, conversationId }: StoredMessage, bot: Bot) {
  listen(core, conversationId, id, (heard) => {
    const isGuest = heard.chat.kind === 'thread' || !memberIds(core, conversationId).includes(bot.id);
    if (isGuest) answer(heard, bot, { isGuest });
  });
}

function listen(core: Core, chatId: string, messageId: string, react: (heard: Heard) => void) {
  const timer = setTimeout(() => {
    if (core.isClosed) return;
    const chat = findChat(core, chatId);
    const message = findMessage(core, chatId, messageId);
    const text = message?.ciphertext && readMessageStub(chatId, message.ciphertext);
    if (!chat || !text || !message.senderId || findAccount(core, message.senderId)?.isBot) return;
    react({ core, chat, message: { ...message, senderId: message.senderId }, text });
  }, THINKING_MS);
  timer.unref();
}

function answer({ core, chat, message, text }: Heard, bot: Bot, { isGuest = false } = {}) {
  if (!isPermitted(() => checkMayUseBot(core, message.senderId, bot.id, chat.spaceId))) return;
  if (!isGuest) moveReadMark(core, { chat, userId: bot.id }, message.sequence);
  const replyToMessageId = chat.kind === 'direct' && !isGuest ? null : message.id;
  const voice = createBotReplies(core, bot.id, {
    chat,
    threadId: message.threadId,
    replyToMessageId,
    isGuest,
  });
  programOf(bot)?.hear?.(text, voice);
}

/** In a group a bot receives mentions, its own commands and replies to it, unless it reads all messages. */
function isMeantFor(heard: Heard, bot: Bot) {
  const command = heard.text.match(/^\/(\w+)/)?.[1];
  const { commands, readsAllGroupMessages } = programOf(bot)?.info ?? {};
  const isKnown = commands?.some((known) => known.command === command);
  return heard.chat.kind === 'group' && (readsAllGroupMessages || isKnown || isAddressed(heard, bot));
}

function isAddressed({ core, chat, message, text }: Heard, { id, username }: Bot) {
  if (
    text
      .toLowerCase()
      .split(/[^\w@-]+/)
      .includes(`@${username.toLowerCase()}`)
  )
    return true;
  return !!message.replyToMessageId && findMessage(core, chat.id, message.replyToMessageId)?.senderId === id;
}

/** In a group assistants reply only to messages that address their user. */
function letAssistantsAnswer(heard: Heard) {
  const { core, chat, message, text } = heard;
  for (const { userId, botId } of listAssistants(core, chat, message.senderId)) {
    const [person, bot] = [findAccount(core, userId), findAccount(core, botId)];
    if (!person || !bot || (chat.kind === 'group' && !isAddressed(heard, person))) continue;
    const answer = programOf(bot)?.standIn?.(text);
    if (!answer || !isPermitted(() => checkMayUseBot(core, userId, botId))) continue;
    const by = { senderId: userId, viaBotUserId: botId, viaBotKind: 'secretary' as const };
    sendBotMessage(core, { chat, threadId: message.threadId, ...by }, answer);
  }
}
