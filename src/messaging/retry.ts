import { perAccount } from '@/core/account-store';

const FIRST_DELAY_MS = 3000;
const MAX_DELAY_MS = 30_000;

export const getRetryDelay = (failures: number, maxDelayMs = MAX_DELAY_MS): number =>
  Math.min(FIRST_DELAY_MS * 2 ** failures, maxDelayMs);

/**
 * Returns a function that schedules `send` after a pause, which grows with the number of failures. Calls
 * during the pause change nothing.
 */
export function createRetry(send: () => Promise<void>, maxDelayMs?: number): (failures: number) => void {
  const accountTimer = perAccount(
    () => ({ timer: undefined as ReturnType<typeof setTimeout> | undefined }),
    ({ timer }) => clearTimeout(timer),
  );
  return (failures) => {
    const scheduled = accountTimer();
    const delayMs = getRetryDelay(failures, maxDelayMs);
    scheduled.timer ??= setTimeout(() => {
      scheduled.timer = undefined;
      void send();
    }, delayMs);
  };
}
