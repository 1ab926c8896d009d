/** The SQL package's engine without its worker. The package exposes these parts only by their path. */

declare module '*/expo-sqlite/web/wa-sqlite/wa-sqlite' {
  export interface EngineModule {
    /** The engine's memory. It is replaced by another array when it grows. */
    readonly HEAPU8: Uint8Array;
    /** Returns 0 if there is no memory left. */
    _sqlite3_malloc(size: number): number;
    _sqlite3_free(pointer: number): void;
    /** Returns 0 on success. Each size takes two 32-bit numbers, the lower half first. */
    _sqlite3_deserialize(
      database: number,
      schema: number,
      image: number,
      ...sizesAndFlags: [
        size: number,
        sizeHigh: number,
        capacity: number,
        capacityHigh: number,
        flags: number,
      ]
    ): number;
  }
  export default function load(options: { locateFile(): string }): Promise<EngineModule>;
}

declare module '*/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm' {
  const url: string;
  export default url;
}

declare module '*/expo-sqlite/web/wa-sqlite/MemoryVFS' {
  export const MemoryVFS: { create(name: string, module: object): Promise<object> };
}

declare module '*/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS' {
  /** Opens all files of a folder. Each one is free or assigned to the name of a database file. */
  export class AccessHandlePoolVFS {
    static create(folder: string, module: object): Promise<AccessHandlePoolVFS>;
    getCapacity(): number;
    /** Returns how many files are assigned to a name. */
    getSize(): number;
    addCapacity(files: number): Promise<number>;
    close(): Promise<void>;
    jDelete(name: string, alsoInFolder: number): number;
    /** Called by the engine for an open file. They return 0 on success. */
    jRead(file: number, bytes: Uint8Array, at: number): number;
    jWrite(file: number, bytes: Uint8Array, at: number): number;
    jTruncate(file: number, size: number): number;
    jSync(file: number, flags: number): number;
    jFileSize(file: number, size: DataView): number;
    jClose(file: number): number;
  }
}

declare module '*/expo-sqlite/web/wa-sqlite/sqlite-api' {
  export const SQLITE_ROW: number;
  export const SQLITE_INTEGER: number;
  export const SQLITE_FLOAT: number;
  export const SQLITE_TEXT: number;
  export const SQLITE_BLOB: number;

  /** Databases and statements are pointers into the engine's memory. */
  export interface Engine {
    vfs_register(files: object, isDefault: boolean): void;
    open_v2(name: string): Promise<number>;
    close(database: number): Promise<void>;
    exec(database: number, sql: string): Promise<void>;
    changes(database: number): number;
    serialize(database: number, schema: string): Uint8Array | null;
    backup(to: number, toSchema: string, from: number, fromSchema: string): Promise<void>;
    /** Unscoped statements live until they are finalized. */
    statements(database: number, sql: string, options?: { unscoped: boolean }): AsyncIterable<number>;
    step(statement: number): Promise<number>;
    reset(statement: number): Promise<void>;
    finalize(statement: number): Promise<void>;
    clear_bindings(statement: number): void;
    column_count(statement: number): number;
    bind(statement: number, index: number, value: string | number | bigint | null | Uint8Array): void;
    column_names(statement: number): string[];
    column_type(statement: number, column: number): number;
    column_int_safe(statement: number, column: number): number | bigint;
    column_double(statement: number, column: number): number;
    column_text(statement: number, column: number): string;
    column_blob(statement: number, column: number): Uint8Array;
  }
  export function Factory(module: object): Engine;
}
