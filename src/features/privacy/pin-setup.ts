/** Steps for choosing a PIN and an optional decoy PIN, each typed twice. */
export type PinSetupStep = 'enter' | 'confirm' | 'decoy' | 'decoy-confirm';

export interface PinSetup {
  step: PinSetupStep;
  pin: string;
  decoyPin: string;
}

export const INITIAL_PIN_SETUP: PinSetup = { step: 'enter', pin: '', decoyPin: '' };

export type PinSetupResult =
  | { kind: 'next'; setup: PinSetup }
  /** Shows the reason briefly, then continues with `setup`. */
  | { kind: 'refused'; reason: string; setup: PinSetup }
  | { kind: 'done'; pin: string; decoyPin: string };

const MISMATCH_TEXT = 'Коды не совпадают, начните заново';

/** Applies a completely typed code to the current step. */
export function submitPin(setup: PinSetup, digits: string): PinSetupResult {
  switch (setup.step) {
    case 'enter':
      return { kind: 'next', setup: { step: 'confirm', pin: digits, decoyPin: '' } };
    case 'confirm':
      if (digits !== setup.pin) return { kind: 'refused', reason: MISMATCH_TEXT, setup: INITIAL_PIN_SETUP };
      return { kind: 'next', setup: { ...setup, step: 'decoy' } };
    case 'decoy':
      // The lock tries the real PIN first, so an identical decoy PIN would open the real chats.
      if (digits === setup.pin) {
        return { kind: 'refused', reason: 'Это ваш PIN-код, выберите другой', setup };
      }
      return { kind: 'next', setup: { ...setup, step: 'decoy-confirm', decoyPin: digits } };
    case 'decoy-confirm':
      if (digits !== setup.decoyPin) {
        return { kind: 'refused', reason: MISMATCH_TEXT, setup: { ...setup, step: 'decoy', decoyPin: '' } };
      }
      return { kind: 'done', pin: setup.pin, decoyPin: setup.decoyPin };
  }
}
