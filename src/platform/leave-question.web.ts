/** How much is going on that would be lost with the page. */
let works = 0;

export const wouldLoseWork = () => works > 0;

const ask = (event: Event) => event.preventDefault();

/** Until the work has ended, the browser asks before it closes or reloads the page. */
export async function askBeforeLeaving<Result>(work: Promise<Result>): Promise<Result> {
  works += 1;
  window.addEventListener('beforeunload', ask);
  try {
    return await work;
  } finally {
    works -= 1;
    if (works === 0) window.removeEventListener('beforeunload', ask);
  }
}
