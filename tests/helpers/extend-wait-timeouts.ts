import { vi } from 'vitest';
import { WAIT_TIMEOUT_MS } from './time-limit.mts';

const { waitFor, waitUntil } = vi;
type Options = Parameters<typeof waitFor>[1];
const withTimeout = (options: Options) =>
  typeof options === 'number' ? options : { timeout: WAIT_TIMEOUT_MS, ...options };
vi.waitFor = (callback, options) => waitFor(callback, withTimeout(options));
vi.waitUntil = (callback, options) => waitUntil(callback, withTimeout(options));
