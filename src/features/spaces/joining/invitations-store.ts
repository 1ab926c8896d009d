import { getSpaceJoinRequest } from '@/api/space-invites-api';
import { createAccountStore } from '@/core/account-store';
import type { SpaceJoinRequest } from '@/model/types/spaces';
import { isRetriableRequestFailure } from '@/session/api-client';
import { getInvitedSpaceName } from './invited-space';

interface Invitation {
  request: SpaceJoinRequest;
  spaceName: string;
}

interface InvitationsState {
  /**
   * Kept while the app runs, because a timeline unmounts its cards and later renders them again. Null if the
   * server refused access.
   */
  byId: Record<string, Invitation | null>;
  load(requestId: string): Promise<void>;
  setStatus(requestId: string, status: SpaceJoinRequest['status']): void;
}

export const useInvitationsStore = createAccountStore<InvitationsState>((set, get) => {
  const setInvitation = (requestId: string, invitation: Invitation | null) =>
    set(({ byId }) => ({ byId: { ...byId, [requestId]: invitation } }));
  return {
    byId: {},

    async load(requestId) {
      const previous = get().byId[requestId];
      try {
        const request = await getSpaceJoinRequest(requestId);
        const spaceName = await getInvitedSpaceName(request);
        // The user may have answered it in the meantime.
        if (get().byId[requestId] === previous) setInvitation(requestId, { request, spaceName });
      } catch (error) {
        if (!isRetriableRequestFailure(error)) setInvitation(requestId, null);
        throw error;
      }
    },

    setStatus(requestId, status) {
      const invitation = get().byId[requestId];
      if (invitation) setInvitation(requestId, { ...invitation, request: { ...invitation.request, status } });
    },
  };
});
