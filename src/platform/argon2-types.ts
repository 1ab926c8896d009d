export interface Argon2Options {
  memoryKiB: number;
  passes: number;
  parallelism: number;
  /** Bytes of the derived key. */
  length: number;
}
