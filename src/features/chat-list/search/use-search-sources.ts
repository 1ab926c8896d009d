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

const PHRASE_DEBOUNCE_MS = 1000;
const TYPING_DEBOUNCE_MS = 300;
const RESPONSE_TIMEOUT_MS = 1000;

export function useSpaceMembers(): SpaceMember[] {
  const spaceId = useSpacesStore((state) => state.activeSpaceId);
  const isDecoy = useAppLockStore((state) => state.decoyMode);
  const [loaded, setLoaded] = useState<{ spaceId: string; members: SpaceMember[] } | null>(null);
  useEffect(() => {
    if (spaceId === LEGACY_SPACE_ID || isDecoy) return;
    let isCurrent = true;
    const show = (members: SpaceMember[] | null) => {
      if (isCurrent && members) setLoaded({ spaceId, members });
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
  }, [spaceId, isDecoy]);
  return loaded?.spaceId === spaceId && !isDecoy ? loaded.members : NO_MEMBERS;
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
    hasPhrase ? PHRASE_DEBOUNCE_MS : TYPING_DEBOUNCE_MS,
  );
  const isPhrase = mayBePhrase && status === 'success' ? value : null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once per match
  useEffect(() => {
    if (!isPhrase) return; // the text may have been cleared meanwhile: then the folder stays hidden
    useHiddenChatsStore.getState().reveal();
    onHiddenChatsRevealed();
  }, [isPhrase]);

  const canSearchServer = !mayBePhrase || isPhrase === false;
  const directory = useDebouncedUserSearch(
    canSearchServer ? query : '',
    mayBePhrase ? { debounceMs: 0 } : {}, // the phrase check has already waited for the user to stop typing
  );
  const search = canSearchServer ? directory : { status, results: directory.results };
  // Keeps the previous results until the next response.
  const [previousResults, setPreviousResults] = useState(search.results);
  if (search.status === 'loading') return { ...search, results: previousResults };
  if (previousResults !== search.results) setPreviousResults(search.results);
  return search;
}

/** Loads the latest phrase first. If the server is slow, the phrase known to this device is accepted, too. */
async function isFolderPhrase(text: string): Promise<boolean> {
  const verify = () => useHiddenChatsStore.getState().verifyPhrase(text);
  const loading = useHiddenChatsStore.getState().load();
  const hasTimedOut = (await Promise.race([loading, wait(RESPONSE_TIMEOUT_MS)])) === undefined;
  if (await verify()) return true;
  if (!(await loading)) throw new Error('the current phrase of the hidden chats could not be loaded');
  return hasTimedOut && verify(); // the first check ran before the latest phrase had loaded
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
