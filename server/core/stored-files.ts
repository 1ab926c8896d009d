/**
 * Files that are too large for the database. Their names are ids made by the server, never text of a request.
 * Without a data folder they lie in a temporary one until the server ends.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { type FileHandle, mkdir, open, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';

export class StoredFiles {
  readonly #isTemporary: boolean;
  #folder: string | undefined;

  constructor(folder?: string) {
    this.#isTemporary = !folder;
    this.#folder = folder;
  }

  async create(id: string, content: Uint8Array = new Uint8Array()) {
    this.#folder ??= mkdtempSync(path.join(tmpdir(), 'kestrup-files-'));
    await mkdir(this.#folder, { recursive: true, mode: 0o700 });
    await writeFile(this.#pathOf(id), content, { flag: 'wx', mode: 0o600 });
  }

  /** For reading and writing. Whoever opens it closes it. */
  open(id: string): Promise<FileHandle> {
    return open(this.#pathOf(id), 'r+');
  }

  /** Whoever reads it now reads it to its end. */
  async remove(id: string) {
    await rm(this.#pathOf(id), { force: true });
  }

  clear() {
    if (this.#folder) rmSync(this.#folder, { recursive: true, force: true });
  }

  close() {
    if (this.#isTemporary) this.clear();
  }

  #pathOf(id: string) {
    return path.join(this.#folder ?? '', id);
  }
}
