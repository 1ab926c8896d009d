/**
 * Rate limit for actions that have a cost for others:
 *
 *   limitPerHour(core, `devices ${account.id}`, 200);   // 429 for the 201st within an hour
 */
import type { Core } from './core.ts';
import { fail } from './errors.ts';
import { perServer } from './memory.ts';

const HOUR_MS = 3_600_000;

const timesOf = perServer(() => new Map<string, number[]>());

export function limitPerHour(core: Core, name: string, most: number) {
  const now = core.clock.now();
  const recent = (timesOf(core).get(name) ?? []).filter((at) => at > now - HOUR_MS);
  if (recent.length >= most) throw fail(429, 'too often within an hour');
  timesOf(core).set(name, [...recent, now]);
}
