/** Marks the names of databases that are kept in memory, because the browser has no files for them. */
const IN_MEMORY = 'in-memory:';

export const toMemoryDatabaseName = (name: string) => IN_MEMORY + name;
/** Returns the name of an in-memory database's image, or null for a file. */
export const getDatabaseImageName = (name: string) =>
  name.startsWith(IN_MEMORY) ? name.slice(IN_MEMORY.length) : null;
