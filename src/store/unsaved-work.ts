import { create } from 'zustand';
import { isDecoyMode, onDecoyModeChange } from '@/core/this-account';
import { askBeforeLeaving } from '@/platform/leave-question';

type Ask = (leave: () => void) => void;

interface Work {
  ask?: Ask;
}

/** What would be lost with the page, the newest last. What goes on without its screen has no question of its own. */
const useWorks = create<{ works: Work[] }>(() => ({ works: [] }));

const worksNow = () => useWorks.getState().works;

function setWorks(works: Work[]) {
  useWorks.setState({ works });
  tellBrowser();
}

const tellBrowser = () => askBeforeLeaving(hasUnsavedWork());
onDecoyModeChange(tellBrowser);

/** Until the answer is called, the browser asks before the page goes, and `ask` before the screen does. */
export function addUnsavedWork(ask?: Ask): () => void {
  const work = { ask };
  setWorks([...worksNow(), work]);
  return () => setWorks(worksNow().filter((other) => other !== work));
}

/** The page may go at once. */
export const forgetUnsavedWork = () => setWorks([]);

/** Answers as `work` does, which would be lost with the page. */
export async function unsavedUntil<Result>(work: Promise<Result>): Promise<Result> {
  const end = addUnsavedWork();
  try {
    return await work;
  } finally {
    end();
  }
}

const questionOf = (works: Work[]) => works.findLast(({ ask }) => ask)?.ask;

/** Behind the decoy PIN nothing tells of what goes on unseen. */
export const hasUnsavedWork = () => worksNow().some(({ ask }) => ask !== undefined || !isDecoyMode());
export const hasUnsavedScreen = () => questionOf(worksNow()) !== undefined;
export const useHasUnsavedScreen = () => useWorks(({ works }) => questionOf(works) !== undefined);

/** At once, or after a yes. */
export function unlessUnsaved(leave: () => void) {
  const ask = questionOf(worksNow());
  if (ask) ask(leave);
  else leave();
}
