export interface Argon2Options {
  memoryKiB: number;
  passes: number;
  parallelism: number;
  /** The length of the derived key in bytes. */
  length: number;
}
