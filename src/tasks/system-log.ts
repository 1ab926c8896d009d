/**
 * Writes what tasks without a screen did to the device log, also in release builds: it is visible nowhere
 * else. Never log texts, names or keys.
 */
export function writeSystemLog(tag: string, event: string, details?: object) {
  // biome-ignore lint/suspicious/noConsole: the device log is the only record
  console.log([`[${tag}]`, event, ...(details ? [JSON.stringify(details)] : [])].join(' '));
}
