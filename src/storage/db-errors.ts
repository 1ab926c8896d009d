const textOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

const matcher = (pattern: RegExp) => (error: unknown) => pattern.test(textOf(error));

/**
 * The file is broken, in the engine's own words and codes. A match deletes the database, so nothing
 * else may match: texts of the app may be "malformed", too.
 */
export const isDatabaseCorruptError = matcher(
  /disk image is malformed|malformed database schema|file is not a database|error code[\s:]*(?:11|26)\b|SQLITE_CORRUPT|SQLITE_NOTADB/i,
);

/** Somebody still holds the file: waiting helps, or a new page. */
export const isContended = matcher(
  /access handle|createSyncAccessHandle|sqlite3_open_v2|unable to open database file|cannot create file|error code[\s:]*14\b|SQLITE_CANTOPEN/i,
);

const saysFull = matcher(
  /database or disk is full|error code[\s:]*13\b|SQLITE_FULL|quota|ENOSPC|no space left/i,
);

/** Nothing is broken, but nothing can be written either. */
export const isDeviceFull = (error: unknown) =>
  saysFull(error) || (error as Error | undefined)?.name === 'QuotaExceededError';

/** The engine's file layer did not start, and does not until there is a new page. */
export const isStorageWedged = matcher(
  /Invalid VFS state|Failed to initialize (?:AccessHandlePoolVFS|MemoryVFS|wa-sqlite)/i,
);

/** The engine itself has crashed. What it was working on need not be broken. */
export const isEngineTrap = matcher(
  /memory access out of bounds|table index is out of bounds|unreachable executed|cannot start a transaction within a transaction/,
);
