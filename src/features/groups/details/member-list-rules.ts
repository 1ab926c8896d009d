import type { ConversationDetail } from '@/model/types/chats';

/** May lead the group: its owner and its admins. */
export const isManager = ({ myRole }: Pick<ConversationDetail, 'myRole'>) =>
  myRole === 'OWNER' || myRole === 'ADMIN';
