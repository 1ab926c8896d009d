import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { ensureDeviceRegistered, ensurePrekeyPoolTopUp } from '@/crypto/device-registration';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useGroupMemberNamesStore } from '@/store/group-member-names-store';
import { useUnreadStore } from '@/store/unread-store';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('chats-list');

/** Refreshes the chats tab each time it is focused, starting with the chats, which are visible first. */
export function useRefreshChats() {
  const isSignedIn = useAuthStore((state) => state.status === 'authenticated');
  useFocusEffect(
    useCallback(() => {
      if (!isSignedIn) return;
      const list = useConversationListStore.getState();
      const loadedChats = list.loadLocalFirst();
      const steps = {
        list: loadedChats.then(() => list.syncFromServer()),
        unread: loadedChats.then(() => useUnreadStore.getState().refresh()),
        archive: loadedChats.then(() => list.refreshArchivedCount()),
        contacts: loadedChats.then(() => useContactsStore.getState().refreshIfStale()),
        names: loadedChats.then(() => useGroupMemberNamesStore.getState().refresh()),
        device: loadedChats
          .then(ensureDeviceRegistered)
          .then(({ deviceId }) => ensurePrekeyPoolTopUp(deviceId)),
      };
      for (const [step, promise] of Object.entries(steps)) {
        // Keep what is displayed; the next focus retries.
        promise.catch((error: unknown) => log(`${step} failed`, { error }));
      }
    }, [isSignedIn]),
  );
}
