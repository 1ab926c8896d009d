/**
 * Rate limit for actions that have a cost for others:
 *
 *   limitPerHour(core, `devices ${account.id}`, 200);   // 429 for the 201st within an hour
 */
import type { Core } from './core.ts';
import { fail } from './errors.ts';
import { perServer } from './memory.ts';

const HOUR_MS = 3_600_000;

const actionTimes = perServer(() => new Map<string, number[]>());

export function limitPerHour(core: Core, name: string, limit: number) {
  const now = core.clock.now();
  const recentTimes = (actionTimes(core).get(name) ?? []).filter((at) => at > now - HOUR_MS);
  if (recentTimes.length >= limit) throw fail(429, 'too often within an hour');
  actionTimes(core).set(name, [...recentTimes, now]);
}
