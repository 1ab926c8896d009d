import { useEffect, useState } from 'react';
import { useBackPress } from '@/ui/back-press';
import { isTabbing } from '@/ui/focus-recovery';
import { ClearSearchButton, ListSearchField, useSearchFieldFocus } from '@/ui/list-search-field';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';
import { useHashtagHandler } from './hashtags';

export type FeedSearch = ReturnType<typeof useFeedSearch>;

/** The search is open while its field has the focus or contains text. */
export function useFeedSearch(header: ScrollAwayHeader, focused: boolean) {
  const { ref, focusSoon } = useSearchFieldFocus();
  const [query, setQuery] = useState('');
  const [hasFocus, setHasFocus] = useState(false);
  const isOpen = hasFocus || query.trim() !== '';
  const clear = () => {
    setQuery('');
    setHasFocus(false);
    ref.current?.blur();
  };

  useHashtagHandler((hashtag) => {
    setQuery(hashtag);
    setHasFocus(true);
  });
  useBackPress(focused && isOpen, clear);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once per change
  useEffect(() => {
    if (isOpen) header.reset();
  }, [isOpen]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once per change
  useEffect(() => {
    if (!focused) clear();
  }, [focused]);
  return { ref, focusSoon, query, setQuery, isOpen, setHasFocus, clear };
}

interface FeedSearchFieldProps {
  search: FeedSearch;
  placeholder: string;
  raised?: boolean;
}

export function FeedSearchField({ search, placeholder, raised }: FeedSearchFieldProps) {
  return (
    <ListSearchField
      ref={search.ref}
      value={search.query}
      onChangeText={search.setQuery}
      placeholder={placeholder}
      raised={raised}
      // A user who moves through the page with Tab may only be passing the field.
      onFocus={() => search.setHasFocus(!isTabbing())}
      onBlur={() => search.setHasFocus(false)}
      trailing={search.isOpen ? <ClearSearchButton onPress={search.clear} label="Закрыть поиск" /> : null}
    />
  );
}
