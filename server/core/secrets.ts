/** Keys of this server, made at its first start and kept in the data folder. */
import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';

export interface Secrets {
  /** Signs access tokens. */
  tokens: string;
  /** Invents key derivation values for unknown accounts. */
  unknownAccounts: string;
  /** Signs the addresses at which files are read and written. */
  storage: string;
  /** Signs what mini apps tell their bots of the people who open them. */
  bots: string;
}

export function loadSecrets(dataFolder?: string): Secrets {
  const file = dataFolder && path.join(dataFolder, 'secrets.json');
  const known = file && existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
  const newKey = () => randomBytes(32).toString('base64');
  // A folder of an earlier version may lack some.
  const secrets: Secrets = {
    tokens: newKey(),
    unknownAccounts: newKey(),
    storage: newKey(),
    bots: newKey(),
    ...known,
  };
  if (file && Object.keys(known).length < Object.keys(secrets).length) writePrivately(file, secrets);
  return secrets;
}

/** For the owner of the data folder only. The file is whole at any time, also when the server is ended meanwhile. */
export function writePrivately(file: string, content: object) {
  writeFileSync(`${file}.new`, `${JSON.stringify(content, null, 2)}\n`, { mode: 0o600 });
  renameSync(`${file}.new`, file);
}
