export type DevLog = (message: string, details?: Record<string, unknown>) => void;

/** Creates the logger of one component; silent in release builds. Never log a secret. */
export function createDevLogger(tag: string): DevLog {
  return (message, details) => {
    if (!__DEV__) return;
    // biome-ignore lint/suspicious/noConsole: the one place where development logs are written
    console.log(`[${tag}] ${message}`, ...(details ? [details] : []));
  };
}
