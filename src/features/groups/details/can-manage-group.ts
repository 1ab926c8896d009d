import type { ConversationDetail } from '@/model/types/chats';

/** Returns whether the user is the owner or an admin of the group. */
export const canManageGroup = ({ myRole }: Pick<ConversationDetail, 'myRole'>) =>
  myRole === 'OWNER' || myRole === 'ADMIN';
