import type { SpaceInvitePreview, SpaceJoinRequest } from '@/model/types/spaces';
import { useConversationListStore } from '@/store/conversation-list-store';
import { resolveSpaceDisplayName, useSpacesStore } from '@/store/spaces-store';

type InvitedSpace = Pick<
  SpaceJoinRequest | SpaceInvitePreview,
  'spaceId' | 'spaceIsLegacy' | 'spaceNameCiphertext'
>;

export const getInvitedSpaceName = (space: InvitedSpace) =>
  resolveSpaceDisplayName({
    id: space.spaceId,
    isLegacy: space.spaceIsLegacy,
    nameCiphertext: space.spaceNameCiphertext,
  });

/** Loads the space that was just joined, and the groups that its members join automatically. */
export function loadJoinedSpace() {
  void useSpacesStore.getState().refresh();
  void useConversationListStore.getState().syncFromServer();
}
