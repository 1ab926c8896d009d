/** Files too large for memory. A name is a path of the app's own, with "/" between folder and file. */
export interface StoredFile {
  name: string;
  size: number;
  /** Milliseconds since the epoch. */
  changedAt: number;
}

/** Open for reading and writing; the same file may be open several times. */
export interface OpenFile {
  size(): number;
  /** Fewer bytes at the end of the file. */
  read(offset: number, length: number): Promise<Uint8Array>;
  write(offset: number, bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

export type SourceFile = Pick<OpenFile, 'size' | 'read' | 'close'>;

export interface TransferOptions {
  headers?: Record<string, string>;
  /** Bytes that this request has moved so far. */
  onProgress?(bytes: number): void;
  signal?: AbortSignal;
}
