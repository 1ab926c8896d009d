import { Keyboard } from 'react-native';
import { startCall } from '@/features/calls/call-service';
import type { CallMedia } from '@/model/types/calls';
import type { ConversationDetail } from '@/model/types/chats';
import type { ChatView } from '../chat-view';

/** Bots, groups, notices and deleted accounts cannot be called. */
export const isCallable = ({ type, participant }: ConversationDetail): boolean =>
  type === 'direct' && participant != null && !participant.isBot && participant.readinessReason !== 'DELETED';

/** Calls the other person of a direct chat. */
export function placeCall({ chatId, store }: ChatView, media: CallMedia) {
  const { detail, people } = store.getState();
  const id = detail?.participant?.id;
  if (!id) return;
  Keyboard.dismiss();
  void startCall(chatId, { id, name: people.names[id] ?? '', avatarUri: people.avatars[id] ?? null }, media);
}
