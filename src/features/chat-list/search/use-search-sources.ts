import { useEffect, useState } from 'react';
import { getSpaceMembers } from '@/api/spaces-api';
import { type UserSearchState, useDebouncedUserSearch } from '@/features/people/use-debounced-user-search';
import { listOr } from '@/model/readers/reader';
import { readSpaceMember } from '@/model/readers/spaces';
import { LEGACY_SPACE_ID, type SpaceMember } from '@/model/types/spaces';
import { listDecodedMessageTexts } from '@/storage/messages';
import type { DecodedMessageText } from '@/storage/types';
import { useAppLockStore } from '@/store/app-lock-store';
import { HIDDEN_CHATS_PHRASE_MIN, useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useAnswer } from '@/ui/use-answer';
import { readSpaceData, refreshSpaceData } from './space-data-cache';

const PHRASE_PAUSE_MS = 1000;
const TYPING_PAUSE_MS = 300;
const ANSWER_WAIT_MS = 1000;

export function useSpaceMembers(): SpaceMember[] {
  const spaceId = useSpacesStore((state) => state.activeSpaceId);
  const isOffline = useAppLockStore((state) => state.decoyMode);
  const [known, setKnown] = useState<{ spaceId: string; members: SpaceMember[] } | null>(null);
  useEffect(() => {
    if (spaceId === LEGACY_SPACE_ID || isOffline) return;
    let isCurrent = true;
    const show = (members: SpaceMember[] | null) => {
      if (isCurrent && members) setKnown({ spaceId, members });
    };
    const load = async () => {
      const key = `members:${spaceId}`;
      show(listOr(null, readSpaceMember)(await readSpaceData(key)));
      show(await refreshSpaceData(key, () => getSpaceMembers(spaceId)));
    };
    load().catch(() => {}); // the other results stand without the members
    return () => {
      isCurrent = false;
    };
  }, [spaceId, isOffline]);
  return known?.spaceId === spaceId && !isOffline ? known.members : NO_MEMBERS;
}

const NO_MEMBERS: SpaceMember[] = [];
const NO_TEXTS: DecodedMessageText[] = [];

/** Read once for each search, not for each letter. */
export function useMessageTexts(isSearching: boolean): DecodedMessageText[] {
  const [texts, setTexts] = useState(NO_TEXTS);
  useEffect(() => {
    if (!isSearching) return;
    let isCurrent = true;
    listDecodedMessageTexts().then(
      (found) => isCurrent && setTexts(found),
      () => {}, // chats and people are found without them
    );
    return () => {
      isCurrent = false;
      setTexts(NO_TEXTS);
    };
  }, [isSearching]);
  return texts;
}

/**
 * The phrase of the hidden folder is typed into this search. A text that may be it is asked of the server only once it
 * has proved not to be: neither that which this device knows, nor one that another device has set since.
 */
export function useDirectorySearch(query: string, onRevealed: () => void): UserSearchState {
  const hasPhrase = useHiddenChatsStore(({ verifier }) => verifier !== null);
  const mayBePhrase = query.length >= HIDDEN_CHATS_PHRASE_MIN;
  const { status, value } = useAnswer(
    mayBePhrase ? query : null,
    () => isFolderPhrase(query),
    hasPhrase ? PHRASE_PAUSE_MS : TYPING_PAUSE_MS,
  );
  const isPhrase = mayBePhrase && status === 'success' ? value : null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each time
  useEffect(() => {
    if (!isPhrase) return; // whoever has taken the text back meanwhile does not want the folder to open
    useHiddenChatsStore.getState().reveal();
    onRevealed();
  }, [isPhrase]);

  const mayLeave = !mayBePhrase || isPhrase === false;
  const directory = useDebouncedUserSearch(mayLeave ? query : '', mayBePhrase ? { pauseMs: 0 } : {});
  const search = mayLeave ? directory : { status, results: directory.results };
  // Who was found before stays until the next answer.
  const [former, setFormer] = useState(search.results);
  if (search.status === 'loading') return { ...search, results: former };
  if (former !== search.results) setFormer(search.results);
  return search;
}

/** Another device may have changed the phrase; on a line that hangs the one that this device knows counts. */
async function isFolderPhrase(text: string): Promise<boolean> {
  const verify = () => useHiddenChatsStore.getState().verifyPhrase(text);
  const loading = useHiddenChatsStore.getState().load();
  const isLate = (await Promise.race([loading, wait(ANSWER_WAIT_MS)])) === undefined;
  if (await verify()) return true;
  if (!(await loading)) throw new Error('It may be a phrase that this device does not know yet');
  return isLate && verify();
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
