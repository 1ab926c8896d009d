/** Without the country code. */
const RUSSIAN_NUMBER_DIGITS = 10;
const MIN_PLAUSIBLE_DIGITS = 10;
const MIN_MATCHED_DIGITS = 7;
const MAX_NUMBER_DIGITS = 15;

export function phoneDigits(text: string): string {
  return text.replace(/\D/g, '');
}

export function isPlausiblePhone(text: string): boolean {
  const { length } = phoneDigits(text);
  return length >= MIN_PLAUSIBLE_DIGITS && length <= MAX_NUMBER_DIGITS;
}

/** "8" is the prefix for calls within Russia. After a "+" it is part of the country code. */
function isTrunkPrefixed(text: string, digits: string): boolean {
  return digits.startsWith('8') && !text.trimStart().startsWith('+');
}

/** Returns the digits in the form the server compares, or null if the text is not a phone number. */
export function normalizePhoneForMatch(text: string | null | undefined): string | null {
  const digits = phoneDigits(text ?? '');
  if (digits.length < MIN_MATCHED_DIGITS) return null;
  const hasTrunkPrefix = digits.length === RUSSIAN_NUMBER_DIGITS + 1 && isTrunkPrefixed(text!, digits);
  return hasTrunkPrefix ? `7${digits.slice(1)}` : digits;
}

/**
 * Formats a phone number while it is being typed: Russian numbers in groups, all others as "+" and their
 * digits. `previous` is the text before the key press, which distinguishes deleting from typing.
 */
export function formatPhoneInput(text: string, previous?: string): string {
  let digits = phoneDigits(text);
  if (!digits) return startsInternationalNumber(text, previous) ? '+' : '';

  let isInternational = text.trimStart().startsWith('+');
  if (previous !== undefined && isDeletion(text, previous)) {
    // Deleting a bracket or space deletes the digit before it. A single remaining digit is deleted too.
    const areDigitsUnchanged = digits.length >= phoneDigits(previous).length;
    if (areDigitsUnchanged || digits.length <= 1) digits = digits.slice(0, -1);
    if (!digits) return '';
    isInternational = true; // the displayed number already starts with its country code
  }

  const hasRussianPrefix = digits.startsWith('7') || (digits.startsWith('8') && !isInternational);
  if (hasRussianPrefix) return formatRussianNumber(digits.slice(1));
  return isInternational ? `+${digits.slice(0, MAX_NUMBER_DIGITS)}` : formatRussianNumber(digits);
}

/** Returns the caret position with this many digits after it: right behind a digit, ready to delete it. */
export function findPhoneCaret(text: string, digitsAfter: number): number {
  if (digitsAfter === 0) return text.length;
  let caret = text.length;
  for (let remaining = digitsAfter; caret > 0 && remaining > 0; caret -= 1)
    if (/\d/.test(text[caret - 1]!)) remaining -= 1;
  while (caret > 0 && !/\d/.test(text[caret - 1]!)) caret -= 1;
  return caret;
}

/** Returns whether text was only removed. Pasting a number over a longer one is not a deletion. */
function isDeletion(text: string, previous: string): boolean {
  if (text.length >= previous.length) return false;
  let commonLength = 0;
  while (commonLength < text.length && text[commonLength] === previous[commonLength]) commonLength += 1;
  return previous.endsWith(text.slice(commonLength));
}

/** Returns whether a "+" was typed into the empty field. Digits after it must not become a Russian number. */
function startsInternationalNumber(text: string, previous = ''): boolean {
  return text.trim() === '+' && text.length > previous.length;
}

function formatRussianNumber(nationalDigits: string): string {
  const digits = nationalDigits.slice(0, RUSSIAN_NUMBER_DIGITS);
  let formatted = '+7';
  if (digits.length > 0) formatted += ` (${digits.slice(0, 3)}`;
  if (digits.length >= 3) formatted += ')';
  if (digits.length > 3) formatted += ` ${digits.slice(3, 6)}`;
  if (digits.length > 6) formatted += `-${digits.slice(6, 8)}`;
  if (digits.length > 8) formatted += `-${digits.slice(8)}`;
  return formatted;
}
