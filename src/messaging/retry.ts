import { perAccount } from '@/core/account-store';

const FIRST_PAUSE_MS = 3000;
const LONGEST_PAUSE_MS = 30_000;

const pauseAfter = (failures: number) =>
  Math.min(FIRST_PAUSE_MS * 2 ** Math.min(failures, 4), LONGEST_PAUSE_MS);

/**
 * Returns a function that schedules `send` after a pause, which grows with the number of failures. Further
 * failures during the pause wait for its end, too.
 */
export function createRetry(send: () => Promise<void>): (failures: number) => void {
  const accountPause = perAccount(
    () => ({ timer: undefined as ReturnType<typeof setTimeout> | undefined }),
    ({ timer }) => clearTimeout(timer),
  );
  return (failures) => {
    const pause = accountPause();
    pause.timer ??= setTimeout(() => {
      pause.timer = undefined;
      void send();
    }, pauseAfter(failures));
  };
}
