/** Files too large for memory. A name is a path chosen by the app, with "/" between folder and file. */
export interface StoredFile {
  name: string;
  size: number;
  /** Milliseconds since the epoch. */
  changedAt: number;
}

/** Open for reading and writing. The same file may be open several times. */
export interface OpenFile {
  size(): number;
  /** Returns fewer bytes at the end of the file. */
  read(offset: number, length: number): Promise<Uint8Array>;
  write(offset: number, bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

export type SourceFile = Pick<OpenFile, 'size' | 'read' | 'close'>;

export interface TransferOptions {
  headers?: Record<string, string>;
  /** Receives the number of bytes that this request has transferred so far. */
  onProgress?(bytes: number): void;
  signal?: AbortSignal;
}
