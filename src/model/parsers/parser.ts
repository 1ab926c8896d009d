import { asObject } from '../contents/values';

/*
 * Server data is validated once, where it enters the app: a value of the wrong type counts as absent, a
 * record without a required field is dropped, and unknown values are kept. All later code trusts the types.
 */

/** Returns the value, or a fallback if it has another type. */
export type Parser<Value> = (value: unknown) => Value;
/** Returns null if the record is unusable. Every field of the type needs a parser, even an optional one. */
export type RecordParser<Item> = Parser<{ [Name in keyof Required<Item>]: Item[Name] } | null>;
type TypeGuard<Value> = (value: unknown) => value is Value;

/** Also accepts any string for a union of strings: a newer server may know more of them. */
export const isText = <Text extends string = string>(value: unknown): value is Text =>
  typeof value === 'string';
export const isFilled = (value: unknown): value is string => isText(value) && value !== '';
export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean';
export const isInteger = (value: unknown): value is number => Number.isSafeInteger(value);
export const isTime = (value: unknown): value is string => isText(value) && !Number.isNaN(Date.parse(value));
/** Sequences in a chat and in the inbox are decimal strings. */
export const isSequence = (value: unknown): value is string => isText(value) && /^\d{1,19}$/.test(value);

/** For fields that are always present: replaces an invalid value with null, or with a fallback. */
export const orNull =
  <Value>(isValid: TypeGuard<Value>): Parser<Value | null> =>
  (value) =>
    isValid(value) ? value : null;
export const or =
  <Value>(fallback: Value, isValid: TypeGuard<Value>): Parser<Value> =>
  (value) =>
    isValid(value) ? value : fallback;

/** For optional fields. */
export const optional =
  <Value>(isValid: TypeGuard<Value>): Parser<Value | undefined> =>
  (value) =>
    isValid(value) ? value : undefined;
/** For optional fields where null, unlike a missing value, means that there is none. */
export const optionalOrNull =
  <Value>(isValid: TypeGuard<Value>): Parser<Value | null | undefined> =>
  (value) =>
    value === null || isValid(value) ? value : undefined;

/**
 * Reads a list of records without the invalid ones, or returns the fallback if the value is not a list. The
 * fallback must not be an empty list if the result replaces local data, which would be lost.
 */
export const listOr =
  <Item, Fallback>(fallback: Fallback, parse: Parser<Item | null>): Parser<Item[] | Fallback> =>
  (value) => {
    if (!Array.isArray(value)) return fallback;
    const records = value.flatMap((item) => parse(item) ?? []);
    // Returns the original list if every record was valid: `recordParser` then need not copy its container.
    return value.every((item, index) => item === records[index]) ? value : records;
  };

/** Returns null if a `required` field is missing. */
export function recordParser<RequiredFields extends object, OptionalFields extends object>(
  required: { [Name in keyof RequiredFields]: Parser<RequiredFields[Name] | null> },
  optionalFields: { [Name in keyof OptionalFields]: Parser<OptionalFields[Name]> },
): Parser<(RequiredFields & OptionalFields) | null> {
  const fields = Object.entries<Parser<unknown>>({ ...required, ...optionalFields }).map(
    ([name, parse]) => [name, parse, name in required] as const,
  );
  return (value) => {
    const source = asObject(value);
    if (!source) return null;
    let record = source;
    for (const [name, parse, isRequired] of fields) {
      const original = source[name];
      const field = parse(original);
      if (isRequired && field === null) return null;
      if (field === original) continue;
      if (record === source) record = { ...source };
      record[name] = field;
    }
    return record as RequiredFields & OptionalFields;
  };
}

/** Reads a record that was requested. Throws if it is unusable. */
export function parseOne<Item>(value: unknown, parse: Parser<Item | null>): Item {
  const record = parse(value);
  if (record === null) throw new Error('the response does not have the expected form');
  return record;
}

/** Reads a list that was requested. Throws if it is not a list. */
export const parseAll = <Item>(value: unknown, parse: Parser<Item | null>): Item[] =>
  parseOne(value, listOr(null, parse));
