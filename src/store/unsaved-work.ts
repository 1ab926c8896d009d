import { askBeforeLeaving } from '@/platform/leave-question';

type Ask = (leave: () => void) => void;

/** What would be lost with the page, the newest last. What goes on without its screen has no question of its own. */
const works: { ask?: Ask }[] = [];

/** Until the answer is called, the browser asks before the page goes, and `ask` before the screen does. */
export function addUnsavedWork(ask?: Ask): () => void {
  const work = { ask };
  works.push(work);
  askBeforeLeaving(true);
  return () => {
    works.splice(works.indexOf(work), 1);
    askBeforeLeaving(works.length > 0);
  };
}

/** The page may go at once. */
export function forgetUnsavedWork() {
  works.length = 0;
  askBeforeLeaving(false);
}

/** Answers as `work` does, which would be lost with the page. */
export async function unsavedUntil<Result>(work: Promise<Result>): Promise<Result> {
  const end = addUnsavedWork();
  try {
    return await work;
  } finally {
    end();
  }
}

const questionOnScreen = () => works.findLast(({ ask }) => ask)?.ask;

export const hasUnsavedWork = () => works.length > 0;
export const hasUnsavedScreen = () => questionOnScreen() !== undefined;

/** At once, or after a yes. */
export function unlessUnsaved(leave: () => void) {
  const ask = questionOnScreen();
  if (ask) ask(leave);
  else leave();
}
