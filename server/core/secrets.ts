/** Secret keys of this server, generated on the first start and stored in the data folder. */
import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';

export interface Secrets {
  /** Signs access tokens. */
  tokens: string;
  /** Derives fake salts for unknown logins, so that sign-in does not reveal which accounts exist. */
  unknownAccounts: string;
  /** Signs the URLs for reading and writing files. */
  storage: string;
  /** Signs the user data that mini apps pass to their bots. */
  bots: string;
}

export function loadSecrets(dataFolder?: string): Secrets {
  const file = dataFolder && path.join(dataFolder, 'secrets.json');
  const storedSecrets = file && existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
  const generateKey = () => randomBytes(32).toString('base64');
  // A data folder of an earlier version may lack some.
  const secrets: Secrets = {
    tokens: generateKey(),
    unknownAccounts: generateKey(),
    storage: generateKey(),
    bots: generateKey(),
    ...storedSecrets,
  };
  if (file && Object.keys(storedSecrets).length < Object.keys(secrets).length)
    writePrivateFile(file, secrets);
  return secrets;
}

/** Only the owner can read the file. It is replaced atomically, so a crash never leaves part of it. */
export function writePrivateFile(file: string, content: object) {
  writeFileSync(`${file}.new`, `${JSON.stringify(content, null, 2)}\n`, { mode: 0o600 });
  renameSync(`${file}.new`, file);
}
