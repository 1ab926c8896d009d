import { useNavigation } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, BackHandler } from 'react-native';
import type { UserSummary } from '@/model/types/people';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { useEscapeKey } from '@/ui/back-press';
import { isTabbing } from '@/ui/focus-recovery';
import { hapticTap } from '@/ui/haptics';
import { ClearSearchButton, ListSearchField, useSearchFieldFocus } from '@/ui/list-search-field';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';
import { useTheme } from '@/ui/theme/use-theme';
import { chatsSearchOpen } from '../chats-search-open';
import { openDirectChat } from '../open-chat-from-list';
import type { SearchTab } from './search-pill-tabs';

export type ListSearch = ReturnType<typeof useListSearch>;

/** Open while the field is focused or has text. Passing through it with the Tab key does not open it. */
export function useListSearch(header: ScrollAwayHeader) {
  const { ref, focusSoon } = useSearchFieldFocus();
  const [query, setQuery] = useState('');
  const [hasFocus, setHasFocus] = useState(false);
  const [tab, setTab] = useState<SearchTab>('chats');
  const [openingPerson, setOpeningPerson] = useState(false);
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

  /** Ends the search when a result opens, except on tabs that stay open without focus. */
  const leave = () => {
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
    const stopBlur = navigation.addListener('blur', close);
    const stopPress = navigation.addListener('tabPress' as 'focus', closeIfOpen);
    return () => {
      stopBlur();
      stopPress();
    };
  }, [navigation, close]);

  return {
    ref,
    focusSoon,
    query,
    isOpen,
    openingPerson,
    setQuery,
    leave,
    close,
    onFocus: () => {
      clearTimeout(closeTimer.current);
      if (!isTabbing()) setHasFocus(true);
      void useContactsStore.getState().refresh();
    },
    // Tapping a result blurs the field first, but the result must still be there when the finger lifts.
    onBlur: () => {
      if (tab === 'chats') closeTimer.current = setTimeout(() => setHasFocus(false), 150);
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
    reveal: () => {
      close(); // unlike `leave`, on every tab: the folder appears in the chat list
      void useConversationListStore.getState().refreshSecretFromLocal();
      toast('Папка скрытых чатов показана');
    },
  };
}

export function SearchField({ search }: { search: ListSearch }) {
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
        search.openingPerson ? (
          <ActivityIndicator size="small" color={colors.accent} />
        ) : search.isOpen ? (
          <ClearSearchButton onPress={search.close} label="Закрыть поиск" />
        ) : null
      }
    />
  );
}

/** The phone's back button closes the search first, then the app. */
export function useCloseSearchOnBack(focused: boolean, { isOpen, close }: ListSearch) {
  useEscapeKey(focused && isOpen, close);
  useEffect(() => {
    if (!focused) return;
    const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
      hapticTap();
      if (isOpen) close();
      else BackHandler.exitApp();
      return true;
    });
    return () => subscription.remove();
  }, [focused, isOpen, close]);
}
