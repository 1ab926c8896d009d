/** Phones have no keys other than those on the screen. */
export function useTypedDigits(_onDigit: (digit: string) => void) {}
