import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { AccountChangedError, isDecoyMode } from '@/core/current-account';
import { isRetriableRequestFailure } from '@/session/api-client';
import { appAlert } from '@/store/alert-store';
import { useConnectionStore } from '@/store/connection-store';
import { applySpaceVisibilityLocally, dropHiddenSpacesLocally } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { lockHiddenSpaces, unlockHiddenSpaces } from '../space-visibility';
import type { useVisibilityOverview } from './use-visibility-overview';

export const REVEALED_TEXT = 'Скрытые пространства показаны до закрытия приложения';

const MIN_CODE_WORD_LENGTH = 4;
const DEBOUNCE_MS = 1000;

/** Tries the text typed into the spaces search as the code word that reveals hidden spaces. */
export function useCodeWord(
  search: string,
  clearSearch: () => void,
  { isRevealed, setRevealed, reload }: ReturnType<typeof useVisibilityOverview>,
) {
  const [isBusy, setBusy] = useState(false);
  const triedWords = useRef(new Set<string>());
  const word = search.trim();
  const isOnline = useConnectionStore((state) => state.isOnline);

  const tryCodeWord = useEffectEvent(async () => {
    triedWords.current.add(word);
    setBusy(true);
    let isWrong = false;
    try {
      await unlockHiddenSpaces(word);
      clearSearch();
      setRevealed(true);
      toast(REVEALED_TEXT);
      await applySpaceVisibilityLocally().catch(() => {}); // the next sync loads the chats
      await reload();
    } catch (error) {
      isWrong = !isRetriableRequestFailure(error);
    }
    if (!isWrong) triedWords.current.delete(word); // the correct word works again after the spaces are hidden
    setBusy(false);
  });

  useEffect(() => {
    if (!isOnline || isRevealed || isDecoyMode()) return;
    if (word.length < MIN_CODE_WORD_LENGTH || triedWords.current.has(word)) return;
    const timer = setTimeout(() => void tryCodeWord(), DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [word, isRevealed, isOnline]);

  return {
    isBusy,
    async hideAgain() {
      setBusy(true);
      try {
        await lockHiddenSpaces();
        setRevealed(false);
        await dropHiddenSpacesLocally().catch(() => {}); // repeated on the next connection
        await reload();
      } catch (error) {
        if (!(error instanceof AccountChangedError))
          appAlert('Ошибка', 'Не удалось скрыть пространства — проверьте соединение');
      }
      setBusy(false);
    },
  };
}
