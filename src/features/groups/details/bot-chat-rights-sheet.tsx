import type { BotRightsProps } from '@/features/communities/members/community';
import { RightsSheet } from '@/features/communities/members/rights-sheet';
import type { ConversationMember } from '@/model/types/chats';
import { initialBotRights, listBotRights } from './bot-rights';

interface BotChatRightsSheetProps extends BotRightsProps<ConversationMember, string> {
  isChannel: boolean;
}

/** Edits the admin rights of a bot in a group or channel. */
export function BotChatRightsSheet({ isChannel, onSave, ...props }: BotChatRightsSheetProps) {
  const rights = listBotRights(isChannel);
  const allRights = rights.map(({ key }) => key);
  return (
    <RightsSheet
      {...props}
      kind={isChannel ? 'channel' : 'group'}
      rights={rights}
      initialRights={initialBotRights(props.member, isChannel).filter((right) => allRights.includes(right))}
      newAdminHint="Отмечено то, что бот запрашивает:"
      hasCounter
      onSave={(userId, selectedRights) =>
        onSave(
          userId,
          allRights.filter((right) => selectedRights.includes(right)),
        )
      }
    />
  );
}
