import { ownSpaceOf } from '@/model/spaces';
import type { BotCommand, BotInfo } from '@/model/types/bots';
import type { ConversationDetail } from '@/model/types/chats';

/** A command as the composer offers it. */
export interface OfferedCommand extends Pick<BotCommand, 'command' | 'description'> {
  /** Names the bot, too, where there are several. */
  send: string;
  botUsername: string | null;
}

type Chat = Pick<ConversationDetail, 'type' | 'spaceId' | 'myRole'>;

/** Those of a bot that it has for this chat. One without scopes is for all. */
function commandsFor({ commands = [] }: BotInfo, chat: Chat): BotCommand[] {
  const isLeader = chat.myRole === 'OWNER' || chat.myRole === 'ADMIN';
  const places = chat.type === 'direct' ? ['private'] : isLeader ? ['group', 'group_admins'] : ['group'];
  return commands.filter(
    ({ scopes }) =>
      !scopes?.length ||
      ((!ownSpaceOf(chat) || scopes.includes('space')) && scopes.some((scope) => places.includes(scope))),
  );
}

/** Of all the bots that are in the chat. */
export function offeredCommands(bots: readonly BotInfo[], chat: Chat): OfferedCommand[] {
  return bots.flatMap((bot) => {
    const botUsername = (bots.length > 1 && bot.username) || null;
    return commandsFor(bot, chat).map(({ command, description }) => ({
      command,
      description,
      send: botUsername ? `/${command}@${botUsername}` : `/${command}`,
      botUsername,
    }));
  });
}
