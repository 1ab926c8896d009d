/**
 * Records the progress of background tasks in the device log, even in release builds: it is visible nowhere
 * else. Never log texts, names or keys.
 */
export function writeSystemLog(tag: string, event: string, details?: object) {
  // biome-ignore lint/suspicious/noConsole: the device log is the only record
  console.log([`[${tag}]`, event, ...(details ? [JSON.stringify(details)] : [])].join(' '));
}
