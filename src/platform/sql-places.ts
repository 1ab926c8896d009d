/** A browser without files for databases keeps them in memory. Their names tell. */
const IN_MEMORY = 'in-memory:';

export const inMemory = (name: string) => IN_MEMORY + name;
/** Of one in memory the name of its image; null for a file. */
export const imageOf = (name: string) => (name.startsWith(IN_MEMORY) ? name.slice(IN_MEMORY.length) : null);
