import { create } from 'zustand';
import { isDecoyMode, onDecoyModeChange } from '@/core/current-account';
import { setUnloadPrompt } from '@/platform/unload-prompt';

type ConfirmLeave = (leave: () => void) => void;

interface UnsavedWork {
  confirmLeave?: ConfirmLeave;
}

/**
 * Work that would be lost with the page, newest last. No `confirmLeave` if it continues without its screen.
 */
const useUnsavedWorkStore = create<{ entries: UnsavedWork[] }>(() => ({ entries: [] }));

const getEntries = () => useUnsavedWorkStore.getState().entries;

function setEntries(entries: UnsavedWork[]) {
  useUnsavedWorkStore.setState({ entries });
  updateUnloadPrompt();
}

const updateUnloadPrompt = () => setUnloadPrompt(hasUnsavedWork());
onDecoyModeChange(updateUnloadPrompt);

/**
 * Until the returned function is called, the browser asks before the page closes, and `confirmLeave` runs
 * before the screen closes.
 */
export function addUnsavedWork(confirmLeave?: ConfirmLeave): () => void {
  const work = { confirmLeave };
  setEntries([...getEntries(), work]);
  return () => setEntries(getEntries().filter((other) => other !== work));
}

/** Lets the page close without asking. */
export const clearUnsavedWork = () => setEntries([]);

/** Returns the result of `work`, which would be lost with the page. */
export async function withUnsavedWarning<Result>(work: Promise<Result>): Promise<Result> {
  const end = addUnsavedWork();
  try {
    return await work;
  } finally {
    end();
  }
}

const findConfirm = (entries: UnsavedWork[]) =>
  entries.findLast(({ confirmLeave }) => confirmLeave)?.confirmLeave;

/** Behind the decoy PIN, background work does not count: it would reveal that there are other chats. */
export const hasUnsavedWork = () =>
  getEntries().some(({ confirmLeave }) => confirmLeave !== undefined || !isDecoyMode());
export const hasUnsavedScreen = () => findConfirm(getEntries()) !== undefined;
export const useHasUnsavedScreen = () =>
  useUnsavedWorkStore(({ entries }) => findConfirm(entries) !== undefined);

/** Leaves immediately, or once the user has confirmed. */
export function confirmDiscardUnsaved(leave: () => void) {
  const confirmLeave = findConfirm(getEntries());
  if (confirmLeave) confirmLeave(leave);
  else leave();
}
