/**
 * The building blocks of the record descriptions in `fields.ts`, and what is derived from them. Everything
 * runs once, at startup.
 */

interface Field<Value, Rule extends string> {
  column: string;
  /** How the field is written: one of the rules at the top of `fields.ts`. */
  rule: Rule;
  /** Stored as 0 or 1. */
  isFlag?: boolean;
  /** If absent, a record cannot be created without a value. */
  empty?: Value;
}

export type Fields = Record<string, Field<unknown, string>>;

/** The type of a described record. Editors also show the comments on its fields. */
export type RecordOf<Described> = {
  [Name in keyof Described]: Described[Name] extends Field<infer Value, string> ? Value : never;
};

export type FieldNamesByRule<Described, Rule extends string> = {
  [Name in keyof Described]: Described[Name] extends { rule: Rule } ? Name : never;
}[keyof Described];

type EmptyOf<Described> = {
  [Name in keyof Described as Described[Name] extends { empty: unknown }
    ? Name
    : never]: RecordOf<Described>[Name];
};

export function createFieldTypes<Rule extends string>(rule: Rule) {
  const field = <Value>(column: string, empty: Value, isFlag = false) => ({ column, rule, empty, isFlag });
  return {
    key: (): Field<string, Rule> => ({ column: 'TEXT PRIMARY KEY NOT NULL', rule }),
    /** Not for new fields: existing rows in older databases would lack a value. */
    required: <Text extends string = string>(): Field<Text, Rule> => ({ column: 'TEXT NOT NULL', rule }),
    text: <Text extends string = string>() => field<Text | null>('TEXT', null),
    /** One of a few words. */
    word: <Text extends string>(defaultValue: Text) =>
      field<Text>(`TEXT NOT NULL DEFAULT '${defaultValue}'`, defaultValue),
    integer: () => field<number | null>('INTEGER', null),
    count: () => field('INTEGER NOT NULL DEFAULT 0', 0),
    flag: () => field('INTEGER NOT NULL DEFAULT 0', false, /* isFlag */ true),
    /** Null means unknown. */
    nullableFlag: () => field<boolean | null>('INTEGER', null, /* isFlag */ true),
  };
}

export function listFieldsByRule<Described extends Fields, Rule extends Described[keyof Described]['rule']>(
  fields: Described,
  ...rules: Rule[]
): FieldNamesByRule<Described, Rule>[] {
  const names = Object.keys(fields).filter((name) => rules.some((rule) => fields[name]?.rule === rule));
  return names as FieldNamesByRule<Described, Rule>[];
}

export function listFlags(fields: Fields): string[] {
  return Object.keys(fields).filter((name) => fields[name]?.isFlag);
}

/** Returns the column declarations of the table, one per line. */
export function getColumnDeclarations(fields: Fields): string {
  return Object.entries(fields)
    .map(([name, { column }]) => `${name} ${column}`)
    .join('\n');
}

/** Returns the empty value of every field that has one. */
export function getEmptyValues<Described extends Fields>(fields: Described): EmptyOf<Described> {
  const fieldsWithEmptyValue = Object.entries(fields).filter(([, field]) => 'empty' in field);
  return Object.fromEntries(
    fieldsWithEmptyValue.map(([name, { empty }]) => [name, empty]),
  ) as EmptyOf<Described>;
}

type Filled<Empty, Source, Name extends keyof Source> = Omit<Empty, Name> & {
  [Key in Name]-?: Key extends keyof Empty ? NonNullable<Source[Key]> | Empty[Key] : Source[Key];
};

/** Returns a copy of `empty` with the known values of these fields from `source`. */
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
