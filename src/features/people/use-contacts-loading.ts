import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { getContactSyncSettings } from '@/storage/ui-state';
import { useContactSpacesStore } from '@/store/contact-spaces-store';
import { useContactsStore } from '@/store/contacts-store';
import { useDeviceContactsStore } from '@/store/device-contacts-store';
import { importChangedContacts } from '@/store/phone-book/import-contacts';
import { useSpacesStore } from '@/store/spaces-store';
import { usePageQuery } from '@/ui/use-page-query';

/** Reloads everything in the contacts tab whenever the tab becomes visible. */
export function useContactsLoading() {
  const spaces = useSpacesStore((state) => state.spaces);
  const [showsChatPartnersFirst, setShowsChatPartnersFirst] = useState(true);
  const spaceIds = spaces.map(({ id }) => id).join();
  useFocusEffect(
    useCallback(() => {
      let isCurrent = true;
      const load = async () => {
        const contacts = useContactsStore.getState();
        void contacts.refresh();
        void useSpacesStore.getState().refresh();
        if (!useDeviceContactsStore.getState().isLoaded) void useDeviceContactsStore.getState().refresh();
        const { syncContactsEnabled, frequentContactsHintEnabled } = await getContactSyncSettings();
        if (isCurrent) setShowsChatPartnersFirst(frequentContactsHintEnabled);
        if (!syncContactsEnabled) return;
        const addedCount = await importChangedContacts();
        if (isCurrent && addedCount > 0) void contacts.refresh();
      };
      load().catch(() => {}); // the contacts work without the address book
      return () => {
        isCurrent = false;
      };
    }, []),
  );
  const { loadError: spacesLoadError } = usePageQuery(spaceIds || null, () =>
    useContactSpacesStore.getState().refresh(spaceIds.split(',')),
  );
  return { showsChatPartnersFirst, spacesLoadError };
}
