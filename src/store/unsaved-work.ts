type Ask = (leave: () => void) => void;

/** What is half done on the screens, the newest last. */
const works: Ask[] = [];

/** Until the answer is called, whoever wants to lead away from the screen asks first. */
export function addUnsavedWork(ask: Ask): () => void {
  const work: Ask = (leave) => ask(leave);
  works.push(work);
  return () => void works.splice(works.indexOf(work), 1);
}

export const hasUnsavedWork = () => works.length > 0;

/** At once, or after a yes. */
export function unlessUnsaved(leave: () => void) {
  const ask = works.at(-1);
  if (ask) ask(leave);
  else leave();
}
