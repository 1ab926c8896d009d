const getMessage = (error: unknown) => (error instanceof Error ? error.message : String(error));

const createErrorMatcher = (pattern: RegExp) => (error: unknown) => pattern.test(getMessage(error));

/**
 * Matches only the engine's own messages and codes for a corrupt file. A match deletes the database, so
 * nothing else may match: messages of the app may contain "malformed", too.
 */
export const isDatabaseCorruptError = createErrorMatcher(
  /disk image is malformed|malformed database schema|file is not a database|error code[\s:]*(?:11|26)\b|SQLITE_CORRUPT|SQLITE_NOTADB/i,
);

/** The file is still in use elsewhere: waiting helps, or reloading the page. */
export const isDatabaseBusyError = createErrorMatcher(
  /access handle|createSyncAccessHandle|sqlite3_open_v2|unable to open database file|cannot create file|error code[\s:]*14\b|SQLITE_CANTOPEN/i,
);

const hasDeviceFullMessage = createErrorMatcher(
  /database or disk is full|error code[\s:]*13\b|SQLITE_FULL|quota|ENOSPC|no space left/i,
);

/** Nothing is corrupt, but nothing can be written either. */
export const isDeviceFullError = (error: unknown) =>
  hasDeviceFullMessage(error) || (error as Error | undefined)?.name === 'QuotaExceededError';

/** The engine's file layer failed to start, and will not work until the page is reloaded. */
export const isStorageStuckError = createErrorMatcher(
  /Invalid VFS state|Failed to initialize (?:AccessHandlePoolVFS|MemoryVFS|wa-sqlite)/i,
);

/** The engine itself has crashed. The database is not necessarily corrupt. */
export const isEngineCrashError = createErrorMatcher(
  /memory access out of bounds|table index is out of bounds|unreachable executed|cannot start a transaction within a transaction/,
);
