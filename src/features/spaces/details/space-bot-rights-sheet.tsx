import { RightsSheet } from '@/features/groups/details/rights-sheet';
import { formatContactLabel } from '@/model/people';
import type { SpaceBotRight, SpaceMember } from '@/model/types/spaces';
import { firstChosenSpaceRights, SPACE_BOT_RIGHTS } from './space-rules';

interface BotRightsSheetProps {
  member: SpaceMember;
  onSave(userId: string, rights: SpaceBotRight[]): Promise<SpaceMember>;
  /** The caller shows the bot as it is now, and closes the sheet. */
  onDone(member: SpaceMember): void;
  onDemote?(member: SpaceMember): void;
  onCancel(): void;
}

/** What a bot may do as an administrator of a space. */
export function BotRightsSheet(props: BotRightsSheetProps) {
  const { member, onSave, onDone, onDemote, onCancel } = props;
  const isAdmin = member.role === 'ADMIN';
  const label = formatContactLabel(member.user);
  return (
    <RightsSheet
      rights={SPACE_BOT_RIGHTS}
      chosen={firstChosenSpaceRights(member)}
      isAdmin={isAdmin}
      hint={
        isAdmin
          ? `${label} — администратор пространства. Что ему можно делать:`
          : `Сделать ${label} администратором пространства. Что ему можно делать:`
      }
      note="Уведомления пространства бот может отправлять и без этих прав."
      onSave={async (rights) => onDone(await onSave(member.userId, rights))}
      onDemote={onDemote && (() => onDemote(member))}
      onCancel={onCancel}
    />
  );
}
