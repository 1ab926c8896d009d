import { perAccount } from '@/core/account-store';

const FIRST_DELAY_MS = 3000;
const MAX_DELAY_MS = 30_000;

const getDelay = (failures: number) => Math.min(FIRST_DELAY_MS * 2 ** failures, MAX_DELAY_MS);

/**
 * Returns a function that schedules `send` after a pause, which grows with the number of failures. Calls
 * during the pause change nothing.
 */
export function createRetry(send: () => Promise<void>): (failures: number) => void {
  const accountTimer = perAccount(
    () => ({ timer: undefined as ReturnType<typeof setTimeout> | undefined }),
    ({ timer }) => clearTimeout(timer),
  );
  return (failures) => {
    const scheduled = accountTimer();
    scheduled.timer ??= setTimeout(() => {
      scheduled.timer = undefined;
      void send();
    }, getDelay(failures));
  };
}
