import { useRef, useState } from 'react';
import type { FlatList } from 'react-native';

const PAGE_SIZE = 30;

/** What is looked for in a long list, and how much of it is drawn. Each change begins at the top again. */
export function useListSearch<Row>() {
  const list = useRef<FlatList<Row>>(null);
  const [text, setText] = useState('');
  const [shown, setShown] = useState(PAGE_SIZE);
  const lookFor = (next: string) => {
    setText(next);
    setShown(PAGE_SIZE);
    list.current?.scrollToOffset({ offset: 0, animated: false });
  };
  return {
    ...{ list, text, lookFor, shown },
    isSearch: text.trim() !== '',
    showMore: (total: number) => {
      if (shown < total) setShown(shown + PAGE_SIZE);
    },
  };
}

export type ListSearch<Row> = ReturnType<typeof useListSearch<Row>>;
