/**
 * Delivers users' messages to the bots they are meant for, and to the assistants of the recipients. Bots and
 * assistants reply only to people: two of them would never stop.
 */
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { isPermitted } from '../core/errors.ts';
import { readMessageStub } from '../demo/stub-text.ts';
import { assertCanUseBot, type Bot, findBotProgram } from './bots-access.ts';
import { createBotReplies, sendBotMessage } from './bots-replies.ts';
import { type Chat, findChat, listMemberIds } from './chats.ts';
import type { StoredMessage } from './messages-envelopes.ts';
import { moveReadMark } from './messages-read.ts';
import { findMessage } from './messages-store.ts';
import { listAssistants } from './secretaries.ts';

/** Simulates the delay of a remote bot. */
const REPLY_DELAY_MS = 150;

interface ReceivedMessage {
  core: Core;
  chat: Chat;
  message: StoredMessage & { senderId: string };
  text: string;
}

export function notifyBots(core: Core, { id, conversationId }: StoredMessage) {
  handleMessageLater(core, conversationId, id, (received) => {
    for (const userId of listMemberIds(core, conversationId)) {
      const bot = findAccount(core, userId);
      if (bot?.isBot && isMeantFor(received, bot)) letBotReply(received, bot);
    }
    letAssistantsReply(received);
  });
}

/**
 * Delivers a message to a bot that the sender calls into the chat, unless the bot is a member, which gets it
 * from `notifyBots`. In comments every bot is a guest, even if it has written there before.
 */
export function notifyGuestBot(core: Core, { id, conversationId }: StoredMessage, bot: Bot) {
  handleMessageLater(core, conversationId, id, (received) => {
    const isGuest = received.chat.kind === 'thread' || !listMemberIds(core, conversationId).includes(bot.id);
    if (isGuest) letBotReply(received, bot, { isGuest });
  });
}

function handleMessageLater(
  core: Core,
  chatId: string,
  messageId: string,
  handle: (received: ReceivedMessage) => void,
) {
  const timer = setTimeout(() => {
    if (core.isClosed) return;
    const chat = findChat(core, chatId);
    const message = findMessage(core, chatId, messageId);
    const text = message?.ciphertext && readMessageStub(chatId, message.ciphertext);
    if (!chat || !text || !message.senderId || findAccount(core, message.senderId)?.isBot) return;
    handle({ core, chat, message: { ...message, senderId: message.senderId }, text });
  }, REPLY_DELAY_MS);
  timer.unref();
}

function letBotReply({ core, chat, message, text }: ReceivedMessage, bot: Bot, { isGuest = false } = {}) {
  if (!isPermitted(() => assertCanUseBot(core, message.senderId, bot.id, chat.spaceId))) return;
  if (!isGuest) moveReadMark(core, { chat, userId: bot.id }, message.sequence);
  const replyToMessageId = chat.kind === 'direct' && !isGuest ? null : message.id;
  const replies = createBotReplies(core, bot.id, {
    chat,
    threadId: message.threadId,
    replyToMessageId,
    isGuest,
  });
  findBotProgram(bot)?.onMessage?.(text, replies);
}

/** In a group a bot receives mentions, its own commands and replies to it, unless it reads all messages. */
function isMeantFor(received: ReceivedMessage, bot: Bot) {
  if (received.chat.kind === 'direct') return true;
  if (received.chat.kind !== 'group') return false;
  const [, command, username = bot.username] = received.text.match(/^\/(\w+)(?:@([\w-]+))?/) ?? [];
  const { commands, readsAllGroupMessages } = findBotProgram(bot)?.info ?? {};
  const isOwnCommand =
    username.toLowerCase() === bot.username.toLowerCase() &&
    commands?.some((botCommand) => botCommand.command === command);
  return readsAllGroupMessages || isOwnCommand || isAddressed(received, bot);
}

function isAddressed({ core, chat, message, text }: ReceivedMessage, { id, username }: Bot) {
  const words = text.toLowerCase().split(/[^\w@-]+/);
  if (words.includes(`@${username.toLowerCase()}`)) return true;
  return !!message.replyToMessageId && findMessage(core, chat.id, message.replyToMessageId)?.senderId === id;
}

/** In a group assistants reply only to messages that address their user. */
function letAssistantsReply(received: ReceivedMessage) {
  const { core, chat, message, text } = received;
  for (const { userId, botId } of listAssistants(core, chat, message.senderId)) {
    const [person, bot] = [findAccount(core, userId), findAccount(core, botId)];
    if (!person || !bot || (chat.kind === 'group' && !isAddressed(received, person))) continue;
    const reply = findBotProgram(bot)?.replyForUser?.(text);
    if (!reply || !isPermitted(() => assertCanUseBot(core, userId, botId))) continue;
    const sender = { senderId: userId, viaBotUserId: botId, viaBotKind: 'secretary' as const };
    sendBotMessage(core, { chat, threadId: message.threadId }, sender, reply);
  }
}
