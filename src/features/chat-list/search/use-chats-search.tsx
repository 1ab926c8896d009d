import { useNavigation } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, BackHandler } from 'react-native';
import type { UserSummary } from '@/model/types/people';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { useEscapeKey } from '@/ui/back-press';
import { isTabbing } from '@/ui/focus-recovery';
import { ClearSearchButton, ListSearchField, useSearchFieldFocus } from '@/ui/list-search-field';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';
import { useTheme } from '@/ui/theme/use-theme';
import { chatsSearchOpen } from '../chats-search-open';
import { openDirectChat } from '../open-chat-from-list';
import type { SearchTab } from './search-pill-tabs';

/** How long the search stays open after its field has lost the focus. */
const CLOSE_DELAY_MS = 150;

export type ChatsSearch = ReturnType<typeof useChatsSearch>;

/**
 * Keeps the search open while its field is focused or has text. Passing through the field with the Tab key
 * does not open it.
 */
export function useChatsSearch(header: ScrollAwayHeader) {
  const { ref, focusSoon } = useSearchFieldFocus();
  const [query, setQuery] = useState('');
  const [hasFocus, setHasFocus] = useState(false);
  const [tab, setTab] = useState<SearchTab>('chats');
  const [isOpeningPerson, setOpeningPerson] = useState(false);
  const closeTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isOpen = hasFocus || query.trim() !== '';

  const { reset } = header;
  // biome-ignore lint/correctness/useExhaustiveDependencies: `reset` does the same every time
  useEffect(() => {
    chatsSearchOpen.current = isOpen;
    if (isOpen) reset();
    return () => {
      chatsSearchOpen.current = false;
    };
  }, [isOpen]);

  /**
   * Called when a result opens. Closes the search on the chats tab; the other tabs stay open without focus.
   */
  const clearAndBlur = () => {
    setQuery('');
    ref.current?.blur();
  };
  const close = useCallback(() => {
    clearTimeout(closeTimer.current);
    setQuery('');
    setHasFocus(false);
    ref.current?.blur();
  }, [ref]);

  // Leaving the chats tab closes the search, and so does tapping the tab's button.
  const navigation = useNavigation();
  useEffect(() => {
    const closeIfOpen = () => chatsSearchOpen.current && close();
    const removeBlurListener = navigation.addListener('blur', close);
    const removePressListener = navigation.addListener('tabPress' as 'focus', closeIfOpen);
    return () => {
      removeBlurListener();
      removePressListener();
    };
  }, [navigation, close]);

  return {
    ref,
    focusSoon,
    query,
    isOpen,
    isOpeningPerson,
    setQuery,
    clearAndBlur,
    close,
    onFocus: () => {
      clearTimeout(closeTimer.current);
      if (!isTabbing()) setHasFocus(true);
      void useContactsStore.getState().refresh();
    },
    // Tapping a result blurs the field first, but the result must still be there when the finger lifts.
    onBlur: () => {
      if (tab === 'chats') closeTimer.current = setTimeout(() => setHasFocus(false), CLOSE_DELAY_MS);
    },
    tab,
    chooseTab: (next: SearchTab) => {
      clearTimeout(closeTimer.current);
      setHasFocus(true);
      setTab(next);
    },
    openPerson: async (user: UserSummary, spaceId?: string | null) => {
      setOpeningPerson(true);
      const isOpened = await openDirectChat(user, spaceId);
      setOpeningPerson(false);
      if (isOpened) close();
    },
    onHiddenChatsRevealed: () => {
      close(); // unlike `clearAndBlur`, on every tab: the folder appears in the chat list
      void useConversationListStore.getState().refreshSecretFromLocal();
      toast('Папка скрытых чатов показана');
    },
  };
}

export function SearchField({ search }: { search: ChatsSearch }) {
  const { colors } = useTheme();
  return (
    <ListSearchField
      ref={search.ref}
      value={search.query}
      onChangeText={search.setQuery}
      placeholder="Поиск чатов"
      onFocus={search.onFocus}
      onBlur={search.onBlur}
      trailing={
        search.isOpeningPerson ? (
          <ActivityIndicator size="small" color={colors.accent} />
        ) : search.isOpen ? (
          <ClearSearchButton onPress={search.close} label="Закрыть поиск" />
        ) : null
      }
    />
  );
}

/** The phone's back button closes the search first, then the app. */
export function useCloseSearchOnBack(focused: boolean, { isOpen, close }: ChatsSearch) {
  useEscapeKey(focused && isOpen, close);
  useEffect(() => {
    if (!focused) return;
    const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
      if (isOpen) close();
      else BackHandler.exitApp();
      return true;
    });
    return () => subscription.remove();
  }, [focused, isOpen, close]);
}
