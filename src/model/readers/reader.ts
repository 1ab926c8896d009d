import { asObject } from '../contents/values';

/*
 * What the server tells is read once, where it enters: a value of another type counts as absent, a record without what
 * it cannot do without is left out, and what this version does not know stays. Whoever comes later trusts the types.
 */

/** Answers the value, or what stands for it when it has another type. */
export type Read<Value> = (value: unknown) => Value;
/** Null: nothing can be made of it. Each field of the kind has to be read, also one that may be left out. */
export type ReadRecord<Kind> = Read<{ [Name in keyof Required<Kind>]: Kind[Name] } | null>;
type Fits<Value> = (value: unknown) => value is Value;

/** Also one of a few words: a newer server may know more of them. */
export const isText = <Text extends string = string>(value: unknown): value is Text =>
  typeof value === 'string';
export const isFilled = (value: unknown): value is string => isText(value) && value !== '';
export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean';
export const isInteger = (value: unknown): value is number => Number.isSafeInteger(value);
export const isTime = (value: unknown): value is string => isText(value) && !Number.isNaN(Date.parse(value));
/** A decimal text, as places in a chat and in the inbox are. */
export const isSequence = (value: unknown): value is string => isText(value) && /^\d{1,19}$/.test(value);

/** For what is always there. */
export const orNull =
  <Value>(fits: Fits<Value>): Read<Value | null> =>
  (value) =>
    fits(value) ? value : null;
export const or =
  <Value>(standIn: Value, fits: Fits<Value>): Read<Value> =>
  (value) =>
    fits(value) ? value : standIn;

/** For what may be left out. */
export const ifTold =
  <Value>(fits: Fits<Value>): Read<Value | undefined> =>
  (value) =>
    fits(value) ? value : undefined;
/** The same where null says something, too: there is none. */
export const ifToldOrNull =
  <Value>(fits: Fits<Value>): Read<Value | null | undefined> =>
  (value) =>
    value === null || fits(value) ? value : undefined;

/** The records of a list. Where it replaces what is here, what is no list must not pass for an empty one. */
export const listOr =
  <Kind, StandIn>(standIn: StandIn, read: Read<Kind | null>): Read<Kind[] | StandIn> =>
  (value) => {
    if (!Array.isArray(value)) return standIn;
    const records = value.flatMap((item) => read(item) ?? []);
    // The list as it came, when nothing was wrong in it: then whatever holds it need not be copied either.
    return value.every((item, index) => item === records[index]) ? value : records;
  };

/** Without one of the `needed` fields there is no record. */
export function recordReader<Needed extends object, Others extends object>(
  needed: { [Name in keyof Needed]: Read<Needed[Name] | null> },
  others: { [Name in keyof Others]: Read<Others[Name]> },
): Read<(Needed & Others) | null> {
  const fields = Object.entries<Read<unknown>>({ ...needed, ...others }).map(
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

/** A record that was asked for. */
export function readOne<Kind>(value: unknown, read: Read<Kind | null>): Kind {
  const record = read(value);
  if (record === null) throw new Error('the answer is not what was asked for');
  return record;
}

/** A list that was asked for. */
export const readAll = <Kind>(value: unknown, read: Read<Kind | null>): Kind[] =>
  readOne(value, listOr(null, read));
