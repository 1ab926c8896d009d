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
const useUnsavedWorks = create<{ works: UnsavedWork[] }>(() => ({ works: [] }));

const getWorks = () => useUnsavedWorks.getState().works;

function setWorks(works: UnsavedWork[]) {
  useUnsavedWorks.setState({ works });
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
  setWorks([...getWorks(), work]);
  return () => setWorks(getWorks().filter((other) => other !== work));
}

/** Lets the page close without asking. */
export const clearUnsavedWork = () => setWorks([]);

/** Returns the result of `work`, which would be lost with the page. */
export async function withUnsavedWarning<Result>(work: Promise<Result>): Promise<Result> {
  const end = addUnsavedWork();
  try {
    return await work;
  } finally {
    end();
  }
}

const findConfirm = (works: UnsavedWork[]) =>
  works.findLast(({ confirmLeave }) => confirmLeave)?.confirmLeave;

/** Behind the decoy PIN, background work does not count: it would reveal that there are other chats. */
export const hasUnsavedWork = () =>
  getWorks().some(({ confirmLeave }) => confirmLeave !== undefined || !isDecoyMode());
export const hasUnsavedScreen = () => findConfirm(getWorks()) !== undefined;
export const useHasUnsavedScreen = () => useUnsavedWorks(({ works }) => findConfirm(works) !== undefined);

/** Leaves immediately, or once the user has confirmed. */
export function confirmDiscardUnsaved(leave: () => void) {
  const confirmLeave = findConfirm(getWorks());
  if (confirmLeave) confirmLeave(leave);
  else leave();
}
