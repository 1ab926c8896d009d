import { asObject } from '../contents/values';

/*
 * Server data is validated once, where it enters the app: a value of the wrong type counts as absent, a
 * record without a required field is dropped, and unknown values are kept. All later code trusts the types.
 */

/** Returns the value, or a fallback if it has another type. */
export type Parser<Value> = (value: unknown) => Value;
/** Returns null if the record is unusable. Every field of the type needs a reader, even an optional one. */
export type RecordParser<Kind> = Parser<{ [Name in keyof Required<Kind>]: Kind[Name] } | null>;
type Fits<Value> = (value: unknown) => value is Value;

/** Also for unions of strings: a newer server may know more of them. */
export const isText = <Text extends string = string>(value: unknown): value is Text =>
  typeof value === 'string';
export const isFilled = (value: unknown): value is string => isText(value) && value !== '';
export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean';
export const isInteger = (value: unknown): value is number => Number.isSafeInteger(value);
export const isTime = (value: unknown): value is string => isText(value) && !Number.isNaN(Date.parse(value));
/** Sequences in a chat and in the inbox are decimal strings. */
export const isSequence = (value: unknown): value is string => isText(value) && /^\d{1,19}$/.test(value);

/** For fields that are always present. */
export const orNull =
  <Value>(fits: Fits<Value>): Parser<Value | null> =>
  (value) =>
    fits(value) ? value : null;
export const or =
  <Value>(standIn: Value, fits: Fits<Value>): Parser<Value> =>
  (value) =>
    fits(value) ? value : standIn;

/** For optional fields. */
export const optional =
  <Value>(fits: Fits<Value>): Parser<Value | undefined> =>
  (value) =>
    fits(value) ? value : undefined;
/** For optional fields where null has a meaning too: there is none. */
export const optionalOrNull =
  <Value>(fits: Fits<Value>): Parser<Value | null | undefined> =>
  (value) =>
    value === null || fits(value) ? value : undefined;

/** Reads a list of records. Where it replaces local data, a non-list must not pass for an empty list. */
export const listOr =
  <Kind, StandIn>(standIn: StandIn, read: Parser<Kind | null>): Parser<Kind[] | StandIn> =>
  (value) => {
    if (!Array.isArray(value)) return standIn;
    const records = value.flatMap((item) => read(item) ?? []);
    // Returns the original list if all of it was valid, so that its container need not be copied either.
    return value.every((item, index) => item === records[index]) ? value : records;
  };

/** Returns null if one of the `needed` fields is missing. */
export function recordParser<Needed extends object, Others extends object>(
  needed: { [Name in keyof Needed]: Parser<Needed[Name] | null> },
  others: { [Name in keyof Others]: Parser<Others[Name]> },
): Parser<(Needed & Others) | null> {
  const fields = Object.entries<Parser<unknown>>({ ...needed, ...others }).map(
    ([name, read]) => [name, read, name in needed] as const,
  );
  return (value) => {
    const told = asObject(value);
    if (!told) return null;
    let record = told;
    for (const [name, read, isNeeded] of fields) {
      const before = told[name];
      const field = read(before);
      if (isNeeded && field === null) return null;
      if (field === before) continue;
      if (record === told) record = { ...told };
      record[name] = field;
    }
    return record as Needed & Others;
  };
}

/** Reads a record that was requested. Throws if it is unusable. */
export function parseOne<Kind>(value: unknown, read: Parser<Kind | null>): Kind {
  const record = read(value);
  if (record === null) throw new Error('the response does not have the expected form');
  return record;
}

/** Reads a list that was requested. Throws if it is not a list. */
export const parseAll = <Kind>(value: unknown, read: Parser<Kind | null>): Kind[] =>
  parseOne(value, listOr(null, read));
