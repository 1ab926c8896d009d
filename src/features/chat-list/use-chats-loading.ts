import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { createDevLogger } from '@/core/dev-logger';
import { ensureDeviceRegistered, ensurePrekeyPoolTopUp } from '@/crypto/device-registration';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useGroupMemberNamesStore } from '@/store/group-member-names-store';
import { useUnreadStore } from '@/store/unread-store';

const log = createDevLogger('chats-list');

/** What the chats tab brings up to date each time it comes into view. None of it waits for the others. */
export function useChatsLoading() {
  const signedIn = useAuthStore((state) => state.status === 'authenticated');
  useFocusEffect(
    useCallback(() => {
      if (!signedIn) return;
      const list = useConversationListStore.getState();
      const steps = {
        list: list.loadLocalFirst().then(() => list.syncFromServer()),
        unread: useUnreadStore.getState().refresh(),
        archive: list.refreshArchivedCount(),
        names: useGroupMemberNamesStore.getState().refresh(),
        device: ensureDeviceRegistered().then(({ deviceId }) => ensurePrekeyPoolTopUp(deviceId)),
      };
      for (const [step, done] of Object.entries(steps)) {
        // What is shown stays; the next focus tries again.
        done.catch((error: unknown) => log(`${step} failed`, { error }));
      }
    }, [signedIn]),
  );
}
