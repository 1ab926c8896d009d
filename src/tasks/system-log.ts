/**
 * Tasks without a screen tell what they did in the device's log, in release builds too: there is no
 * other place to see it. Never a text, a name or a key.
 */
export function writeSystemLog(tag: string, event: string, details?: object) {
  // biome-ignore lint/suspicious/noConsole: the device's log is the only witness
  console.log([`[${tag}]`, event, ...(details ? [JSON.stringify(details)] : [])].join(' '));
}
