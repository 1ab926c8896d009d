import { create } from 'zustand';
import { isDecoyMode, onDecoyModeChange } from '@/core/current-account';
import { setUnloadPrompt } from '@/platform/unload-prompt';

type Ask = (leave: () => void) => void;

interface Work {
  ask?: Ask;
}

/** Work that would be lost with the page, newest last. No `ask` if it continues without its screen. */
const useWorks = create<{ works: Work[] }>(() => ({ works: [] }));

const worksNow = () => useWorks.getState().works;

function setWorks(works: Work[]) {
  useWorks.setState({ works });
  tellBrowser();
}

const tellBrowser = () => setUnloadPrompt(hasUnsavedWork());
onDecoyModeChange(tellBrowser);

/**
 * Until the returned function is called, the browser asks before the page closes, and `ask` runs before the
 * screen closes.
 */
export function addUnsavedWork(ask?: Ask): () => void {
  const work = { ask };
  setWorks([...worksNow(), work]);
  return () => setWorks(worksNow().filter((other) => other !== work));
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

const questionOf = (works: Work[]) => works.findLast(({ ask }) => ask)?.ask;

/** Behind the decoy PIN, nothing reveals work in the background. */
export const hasUnsavedWork = () => worksNow().some(({ ask }) => ask !== undefined || !isDecoyMode());
export const hasUnsavedScreen = () => questionOf(worksNow()) !== undefined;
export const useHasUnsavedScreen = () => useWorks(({ works }) => questionOf(works) !== undefined);

/** Leaves immediately, or once the user has confirmed. */
export function confirmDiscardUnsaved(leave: () => void) {
  const ask = questionOf(worksNow());
  if (ask) ask(leave);
  else leave();
}
