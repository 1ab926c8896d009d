import { useEffect, useState } from 'react';
import { getSpaceMembers } from '@/api/spaces-api';
import { type UserSearchState, useDebouncedUserSearch } from '@/features/people/use-debounced-user-search';
import { listOr } from '@/model/parsers/parser';
import { parseSpaceMember } from '@/model/parsers/spaces';
import { LEGACY_SPACE_ID, type SpaceMember } from '@/model/types/spaces';
import { listDecodedMessageTexts } from '@/storage/messages';
import type { DecodedMessageText } from '@/storage/types';
import { useAppLockStore } from '@/store/app-lock-store';
import { HIDDEN_CHATS_PHRASE_MIN, useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useQuery } from '@/ui/use-query';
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
      show(listOr(null, parseSpaceMember)(await readSpaceData(key)));
      show(await refreshSpaceData(key, () => getSpaceMembers(spaceId)));
    };
    load().catch(() => {}); // the other results do not need the members
    return () => {
      isCurrent = false;
    };
  }, [spaceId, isOffline]);
  return known?.spaceId === spaceId && !isOffline ? known.members : NO_MEMBERS;
}

const NO_MEMBERS: SpaceMember[] = [];
const NO_TEXTS: DecodedMessageText[] = [];

/** Reads the texts once per search, not on every keystroke. */
export function useMessageTexts(isSearching: boolean): DecodedMessageText[] {
  const [texts, setTexts] = useState(NO_TEXTS);
  useEffect(() => {
    if (!isSearching) return;
    let isCurrent = true;
    listDecodedMessageTexts().then(
      (found) => isCurrent && setTexts(found),
      () => {}, // search still finds chats and people
    );
    return () => {
      isCurrent = false;
      setTexts(NO_TEXTS);
    };
  }, [isSearching]);
  return texts;
}

/**
 * Searches the user directory. The hidden folder's phrase is typed here too, so a text that may be the phrase
 * is sent to the server only once it proves to be neither this device's phrase nor a newer one.
 */
export function useDirectorySearch(query: string, onHiddenChatsRevealed: () => void): UserSearchState {
  const hasPhrase = useHiddenChatsStore(({ verifier }) => verifier !== null);
  const mayBePhrase = query.length >= HIDDEN_CHATS_PHRASE_MIN;
  const { status, value } = useQuery(
    mayBePhrase ? query : null,
    () => isFolderPhrase(query),
    hasPhrase ? PHRASE_PAUSE_MS : TYPING_PAUSE_MS,
  );
  const isPhrase = mayBePhrase && status === 'success' ? value : null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once per match
  useEffect(() => {
    if (!isPhrase) return; // the text may have been cleared meanwhile: then the folder stays hidden
    useHiddenChatsStore.getState().reveal();
    onHiddenChatsRevealed();
  }, [isPhrase]);

  const mayLeave = !mayBePhrase || isPhrase === false;
  const directory = useDebouncedUserSearch(mayLeave ? query : '', mayBePhrase ? { debounceMs: 0 } : {});
  const search = mayLeave ? directory : { status, results: directory.results };
  // Keeps the previous results until the next response.
  const [former, setFormer] = useState(search.results);
  if (search.status === 'loading') return { ...search, results: former };
  if (former !== search.results) setFormer(search.results);
  return search;
}

/** Loads the latest phrase first. If the server is slow, the one known to this device counts. */
async function isFolderPhrase(text: string): Promise<boolean> {
  const verify = () => useHiddenChatsStore.getState().verifyPhrase(text);
  const loading = useHiddenChatsStore.getState().load();
  const isLate = (await Promise.race([loading, wait(ANSWER_WAIT_MS)])) === undefined;
  if (await verify()) return true;
  if (!(await loading)) throw new Error('the current phrase of the hidden chats could not be loaded');
  return isLate && verify();
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
