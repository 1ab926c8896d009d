/** The parts of the SQL package's engine that run without its worker. The package offers them only by their path. */

declare module '*/expo-sqlite/web/wa-sqlite/wa-sqlite' {
  export default function load(options: { locateFile(): string }): Promise<object>;
}

declare module '*/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm' {
  const url: string;
  export default url;
}

declare module '*/expo-sqlite/web/wa-sqlite/MemoryVFS' {
  export const MemoryVFS: { create(name: string, module: object): Promise<object> };
}

declare module '*/expo-sqlite/web/wa-sqlite/sqlite-api' {
  export const SQLITE_ROW: number;
  export const SQLITE_INTEGER: number;
  export const SQLITE_FLOAT: number;
  export const SQLITE_TEXT: number;
  export const SQLITE_BLOB: number;

  /** Databases and statements are addresses in the engine's memory. */
  export interface Engine {
    vfs_register(files: object, isDefault: boolean): void;
    open_v2(name: string): Promise<number>;
    close(database: number): Promise<void>;
    exec(database: number, sql: string): Promise<void>;
    changes(database: number): number;
    serialize(database: number, schema: string): Uint8Array | null;
    deserialize(database: number, schema: string, image: Uint8Array): void;
    statements(database: number, sql: string): AsyncIterable<number>;
    step(statement: number): Promise<number>;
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
