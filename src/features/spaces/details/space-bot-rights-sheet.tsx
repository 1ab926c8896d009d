import type { BotRightsProps } from '@/features/communities/members/community';
import { RightsSheet } from '@/features/communities/members/rights-sheet';
import type { SpaceBotRight, SpaceMember } from '@/model/types/spaces';
import { initialSpaceBotRights, SPACE_BOT_RIGHTS } from './space-rules';

/** Edits the admin rights of a bot in a space. */
export const BotRightsSheet = (props: BotRightsProps<SpaceMember, SpaceBotRight>) => (
  <RightsSheet
    {...props}
    kind="space"
    rights={SPACE_BOT_RIGHTS}
    initialRights={initialSpaceBotRights(props.member)}
    note="Уведомления пространства бот может отправлять и без этих прав."
  />
);
