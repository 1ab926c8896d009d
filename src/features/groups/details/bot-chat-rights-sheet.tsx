import { formatContactLabel } from '@/model/people';
import type { ConversationMember } from '@/model/types/chats';
import { firstChosenRights, rightsOf } from './bot-rights';
import { RightsSheet } from './rights-sheet';

interface BotChatRightsSheetProps {
  member: ConversationMember;
  isChannel: boolean;
  onSave(userId: string, rights: string[]): Promise<ConversationMember>;
  /** The caller shows the bot as it is now, and closes the sheet. */
  onDone(member: ConversationMember): void;
  onDemote(): void;
  onCancel(): void;
}

/** What a bot may do as an admin of a group or channel. */
export function BotChatRightsSheet(props: BotChatRightsSheetProps) {
  const { member, isChannel, onSave, onDone, onDemote, onCancel } = props;
  const rights = rightsOf(isChannel);
  const known = rights.map(({ key }) => key);
  const isAdmin = member.role === 'ADMIN';
  const label = formatContactLabel(member.user);
  const where = isChannel ? 'канала' : 'группы';
  return (
    <RightsSheet
      rights={rights}
      chosen={firstChosenRights(member, isChannel).filter((right) => known.includes(right))}
      isAdmin={isAdmin}
      hint={
        isAdmin
          ? `${label} — администратор ${where}. Что ему можно делать:`
          : `Сделать ${label} администратором ${where}. Отмечено то, что бот запрашивает:`
      }
      hasCounter
      onSave={async (chosen) =>
        onDone(
          await onSave(
            member.userId,
            known.filter((right) => chosen.includes(right)),
          ),
        )
      }
      onDemote={onDemote}
      onCancel={onCancel}
    />
  );
}
