import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { tables } from '../api/index.ts';
import { Database } from './database.ts';

let folder: string;
let file: string;
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-'));
  file = path.join(folder, 'kestrup.db');
});
afterEach(() => rmSync(folder, { recursive: true }));

const TABLE_NAMES = "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'";

/** Creates a database as the first version did, with a row of ones in every table. */
function createFirstDatabase() {
  const database = new DatabaseSync(file, { enableForeignKeyConstraints: false });
  database.exec(readFileSync(path.join(import.meta.dirname, 'first-schema.sql'), 'utf8'));
  const names = database.prepare(TABLE_NAMES).all() as { name: string }[];
  for (const { name } of names) {
    const ones = database
      .prepare(`SELECT 1 FROM pragma_table_info('${name}')`)
      .all()
      .map(() => 1);
    database.exec(`INSERT INTO ${name} VALUES (${ones})`);
  }
  database.close();
  return names.map(({ name }) => name);
}

function open(schema: string) {
  const database = new Database(schema, file);
  const columns = database.all<{ name: string }>(
    `SELECT entry.name || '.' || columns.name AS name FROM (${TABLE_NAMES}) AS entry, pragma_table_info(entry.name) AS columns`,
  );
  return { database, columns: columns.map(({ name }) => name).toSorted() };
}

test('a database of the first version gets all current tables and columns and keeps its rows', () => {
  const names = createFirstDatabase();
  const { database, columns } = open(tables);
  for (const name of names) expect(database.all(`SELECT * FROM ${name}`), name).toHaveLength(1);
  database.run('DELETE FROM spaces');
  // In the first version, deleting a space also deleted these rows. Now they are kept.
  expect(database.all('SELECT * FROM hidden_spaces')).toHaveLength(1);
  database.close();
  rmSync(file);
  const current = open(tables);
  expect(columns).toEqual(current.columns);
  current.database.close();
});

test('a new column is filled once, and a database of a newer version is rejected unchanged', () => {
  createFirstDatabase();
  const newerTables = `${tables.replace(
    '  bio TEXT,',
    "  bio TEXT,\n  motto TEXT NOT NULL DEFAULT 'a, b', -- new, isn't it",
  )}
    UPDATE accounts SET motto = 'filled' WHERE motto = 'a, b';
    CREATE INDEX IF NOT EXISTS accounts_motto ON accounts (motto);
    CREATE TABLE IF NOT EXISTS inventions (id TEXT PRIMARY KEY);`;
  // The second start must not overwrite the value that was changed after the first.
  for (const motto of ['filled', 'own']) {
    const { database } = open(newerTables);
    expect(database.one('SELECT motto FROM accounts')).toEqual({ motto });
    database.run("UPDATE accounts SET motto = 'own'");
    database.run('INSERT INTO inventions VALUES (?)', motto);
    database.close();
  }
  const before = readFileSync(file);
  expect(() => open(tables)).toThrow('newer version');
  expect(readFileSync(file).equals(before)).toBe(true);
});

test('a failed migration leaves the data unchanged', () => {
  createFirstDatabase();
  const broken = tables.replace('  bio TEXT,', '  bio TEXT,\n  motto TEXT,\n  oath TEXT NOT NULL,');
  expect(() => open(broken)).toThrow('NOT NULL');
  open(tables).database.close();
});
