/** What `fields.ts` describes records with, and what derives from a description. All of it is done once, at the start. */

interface Field<Value, By extends string> {
  column: string;
  /** How it is written: one of the words at the head of `fields.ts`. */
  by: By;
  /** Stored as 0 or 1. */
  isFlag?: boolean;
  /** Absent: whoever makes a record has to know the value. */
  empty?: Value;
}

export type Fields = Record<string, Field<unknown, string>>;

/** The type of a described record. Editors show the comments on its fields, too. */
export type RecordOf<Described> = {
  [Name in keyof Described]: Described[Name] extends Field<infer Value, string> ? Value : never;
};

export type NamesBy<Described, By extends string> = {
  [Name in keyof Described]: Described[Name] extends { by: By } ? Name : never;
}[keyof Described];

type EmptyOf<Described> = {
  [Name in keyof Described as Described[Name] extends { empty: unknown }
    ? Name
    : never]: RecordOf<Described>[Name];
};

export function fieldsWritten<By extends string>(by: By) {
  const field = <Value>(column: string, empty: Value, isFlag = false) => ({ column, by, empty, isFlag });
  return {
    key: (): Field<string, By> => ({ column: 'TEXT PRIMARY KEY NOT NULL', by }),
    /** No new field can be one: the rows of older databases would lack it. */
    required: <Text extends string = string>(): Field<Text, By> => ({ column: 'TEXT NOT NULL', by }),
    text: <Text extends string = string>() => field<Text | null>('TEXT', null),
    /** One of a few words, `usual` where none was told. */
    word: <Text extends string>(usual: Text) => field<Text>(`TEXT NOT NULL DEFAULT '${usual}'`, usual),
    integer: () => field<number | null>('INTEGER', null),
    count: () => field('INTEGER NOT NULL DEFAULT 0', 0),
    flag: () => field('INTEGER NOT NULL DEFAULT 0', false, true),
    /** Null: not known. */
    openFlag: () => field<boolean | null>('INTEGER', null, true),
  };
}

export function namesBy<Described extends Fields, By extends Described[keyof Described]['by']>(
  fields: Described,
  ...by: By[]
): NamesBy<Described, By>[] {
  const names = Object.keys(fields).filter((name) => by.some((word) => fields[name]?.by === word));
  return names as NamesBy<Described, By>[];
}

export function flagsOf(fields: Fields): string[] {
  return Object.keys(fields).filter((name) => fields[name]?.isFlag);
}

/** The columns of its table, one declaration a line. */
export function columnsOf(fields: Fields): string {
  return Object.entries(fields)
    .map(([name, { column }]) => `${name} ${column}`)
    .join('\n');
}

/** A record of which nothing is known. */
export function emptyOf<Described extends Fields>(fields: Described): EmptyOf<Described> {
  const known = Object.entries(fields).filter(([, field]) => 'empty' in field);
  return Object.fromEntries(known.map(([name, { empty }]) => [name, empty])) as EmptyOf<Described>;
}

type Filled<Empty, Source, Name extends keyof Source> = Omit<Empty, Name> & {
  [Key in Name]-?: Key extends keyof Empty ? NonNullable<Source[Key]> | Empty[Key] : Source[Key];
};

/** A copy of `empty` with what `source` tells of these fields. */
export function fill<Empty extends object, Source extends object, Name extends keyof Source>(
  empty: Empty,
  source: Source,
  names: readonly Name[],
): Filled<Empty, Source, Name> {
  const record = { ...empty } as Record<PropertyKey, unknown>;
  for (const name of names) {
    const value = source[name];
    if (value !== null && value !== undefined) record[name] = value;
  }
  return record as Filled<Empty, Source, Name>;
}
