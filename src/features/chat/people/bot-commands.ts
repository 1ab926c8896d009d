import { nonGlobalSpaceId } from '@/model/spaces';
import type { BotCommand, BotInfo } from '@/model/types/bots';
import type { ConversationDetail } from '@/model/types/chats';

/** A command as the composer offers it. */
export interface OfferedCommand extends Pick<BotCommand, 'command' | 'description'> {
  /** Includes the bot's username if there are several bots. */
  send: string;
  botUsername: string | null;
}

type Chat = Pick<ConversationDetail, 'type' | 'spaceId' | 'myRole'>;

/** Returns a bot's commands for this kind of chat. Commands without scopes are for all chats. */
function getCommandsForChat({ commands = [] }: BotInfo, chat: Chat): BotCommand[] {
  const hasAdminRole = chat.myRole === 'OWNER' || chat.myRole === 'ADMIN';
  const groupScopes = hasAdminRole ? ['group', 'group_admins'] : ['group'];
  const allowedScopes = chat.type === 'direct' ? ['private'] : groupScopes;
  const isInSpace = nonGlobalSpaceId(chat) !== null;
  return commands.filter(({ scopes }) => {
    if (!scopes?.length) return true;
    if (isInSpace && !scopes.includes('space')) return false;
    return scopes.some((scope) => allowedScopes.includes(scope));
  });
}

export function listOfferedCommands(bots: readonly BotInfo[], chat: Chat): OfferedCommand[] {
  return bots.flatMap((bot) => {
    const botUsername = (bots.length > 1 && bot.username) || null;
    return getCommandsForChat(bot, chat).map(({ command, description }) => ({
      command,
      description,
      send: botUsername ? `/${command}@${botUsername}` : `/${command}`,
      botUsername,
    }));
  });
}
