import { useRef, useState } from 'react';
import type { FlatList } from 'react-native';

const PAGE_SIZE = 30;

/**
 * Manages the search text of a long list, and how many rows are rendered. A new text scrolls back to the top.
 */
export function useListSearch<Row>() {
  const list = useRef<FlatList<Row>>(null);
  const [query, setQueryState] = useState('');
  const [visibleCount, setVisibleCount] = useState(PAGE_SIZE);
  const setQuery = (next: string) => {
    setQueryState(next);
    setVisibleCount(PAGE_SIZE);
    list.current?.scrollToOffset({ offset: 0, animated: false });
  };
  return {
    list,
    query,
    setQuery,
    visibleCount,
    isSearching: query.trim() !== '',
    showMore: (total: number) => {
      if (visibleCount < total) setVisibleCount(visibleCount + PAGE_SIZE);
    },
  };
}

export type ListSearch<Row> = ReturnType<typeof useListSearch<Row>>;
