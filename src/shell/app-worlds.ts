import { router } from 'expo-router';
import { closeReportSheet } from '@/features/people/report-store';
import { useAppAlertStore } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useMessageStore } from '@/store/message-store';
import { useSpacesStore } from '@/store/spaces-store';

/** The PIN opens the real chats, the decoy PIN a made-up set. Nothing of one may show in the other. */
export function closeEverything() {
  if (router.canDismiss()) router.dismissAll();
  router.replace('/chats');
  useWidePaneStore.getState().clear();
  useWidePaneStore.getState().setListFolder(null);
  useAppAlertStore.setState({ queue: [] });
  closeReportSheet();
  useHiddenChatsStore.getState().hide();
  useMessageStore.getState().clearAll();
}

export function reloadRealData() {
  const chats = useConversationListStore.getState();
  thenRefresh(useContactsStore.getState());
  thenRefresh(useSpacesStore.getState());
  thenRefresh({ loadLocalFirst: chats.loadLocalFirst, refresh: chats.syncFromServer });
}

export function reloadDecoyData() {
  for (const store of [useContactsStore, useConversationListStore, useSpacesStore]) {
    void store.getState().loadLocalFirst();
  }
}

/** Local rows first, then the server's; without a network the local ones stay. */
export function thenRefresh(store: { loadLocalFirst(): Promise<void>; refresh(): Promise<unknown> }) {
  store
    .loadLocalFirst()
    .then(() => store.refresh())
    .catch(() => {});
}
