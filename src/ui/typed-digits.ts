/** Phones have no keys beside the ones on the screen. */
export function useTypedDigits(_onDigit: (digit: string) => void) {}
