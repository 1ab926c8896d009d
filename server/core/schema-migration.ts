/**
 * Migrates databases of earlier versions when they are opened, in one transaction. A new table, column or
 * index only has to be added to the schema:
 *
 * - one column per line; a new column allows null or has a default
 * - a statement that fills new columns follows their table; like all statements, it must be repeatable
 * - tables and columns are never removed or renamed: an unknown one is taken as a sign of a newer version
 * - a table that no other table references may drop a foreign key: it is recreated with its rows
 */
import { DatabaseSync } from 'node:sqlite';

interface Column {
  tableName: string;
  name: string;
  /** The table's CREATE statement. */
  sql: string;
}

type Reference = Pick<Column, 'tableName' | 'name'>;

export function migrateSchema(database: DatabaseSync, tables: string) {
  const model = new DatabaseSync(':memory:');
  model.exec(tables);
  const [expected, existing] = [readSchema(model), readSchema(database)];
  model.close();

  const unknownColumn = existing.columns.find((column) => !expected.names.has(getQualifiedName(column)));
  if (unknownColumn)
    throw new Error(`the database belongs to a newer version: it has ${getQualifiedName(unknownColumn)}`);
  const isExpected = (reference: Reference) =>
    expected.references.some(({ name }) => name === reference.name);
  const droppedReferences = existing.references.filter((reference) => !isExpected(reference));
  const recreatedTables = new Set(droppedReferences.map(({ tableName }) => tableName));
  if (recreatedTables.size === 0 && [...expected.names].every((name) => existing.names.has(name))) return;

  const addColumns = expected.columns
    .filter((column) => existing.names.has(column.tableName) && !existing.names.has(getQualifiedName(column)))
    .map((column) => `ALTER TABLE ${column.tableName} ADD COLUMN ${getDeclaration(column)};`);
  const backUpTables = [...recreatedTables].map(
    (name) => `CREATE TEMP TABLE former_${name} AS SELECT * FROM ${name}; DROP TABLE ${name};`,
  );
  const restoreTables = [...recreatedTables].map((name) => {
    const names = expected.columns.filter(({ tableName }) => tableName === name).map((column) => column.name);
    return `INSERT INTO ${name} (${names}) SELECT ${names} FROM former_${name}; DROP TABLE former_${name};`;
  });
  try {
    const steps = [...addColumns, ...backUpTables, tables, ...restoreTables];
    database.exec(`BEGIN IMMEDIATE; ${steps.join('\n')}\nCOMMIT`);
  } catch (error) {
    if (database.isTransaction) database.exec('ROLLBACK');
    throw error;
  }
}

const getQualifiedName = ({ tableName, name }: Column) => `${tableName}.${name}`;

/** `names` contains the names of tables, indexes and columns. */
function readSchema(database: DatabaseSync) {
  const entries = database.prepare("SELECT name FROM sqlite_schema WHERE name NOT LIKE 'sqlite_%'").all();
  const columns = database
    .prepare(
      `SELECT entry.name AS tableName, columns.name, entry.sql
         FROM sqlite_schema AS entry, pragma_table_info(entry.name) AS columns
        WHERE entry.type = 'table' AND entry.name NOT LIKE 'sqlite_%'`,
    )
    .all() as unknown as Column[];
  const references = database
    .prepare(
      `SELECT entry.name AS tableName, entry.name || '.' || "from" || ' REFERENCES ' || "table" AS name
         FROM sqlite_schema AS entry, pragma_foreign_key_list(entry.name) WHERE entry.type = 'table'`,
    )
    .all() as unknown as Reference[];
  const names = new Set([...entries.map(({ name }) => String(name)), ...columns.map(getQualifiedName)]);
  return { columns, references, names };
}

function getDeclaration({ name, sql }: Column) {
  const line = sql.split('\n').find((text) => text.trim().startsWith(`${name} `));
  if (!line) throw new Error(`${name} must be declared on a separate line`);
  return line.replace(/--.*/, '').trim().replace(/,$/, '');
}
