import { expect, test } from 'vitest';
import { INITIAL_PIN_SETUP, type PinSetup, submitPin } from './pin-setup';

/** Enters the codes one after another and returns where the setup ends. */
function enterCodes(...codes: string[]) {
  let setup: PinSetup = INITIAL_PIN_SETUP;
  let last: ReturnType<typeof submitPin> | undefined;
  for (const code of codes) {
    last = submitPin(setup, code);
    if (last.kind === 'done') return last;
    setup = last.setup;
  }
  return { kind: last?.kind, step: setup.step, pin: setup.pin };
}

test.each([
  ['a repeated PIN leads to the decoy PIN', ['1234', '1234'], { kind: 'next', step: 'decoy', pin: '1234' }],
  ['a mistyped PIN restarts the setup', ['1234', '4321'], { kind: 'refused', step: 'enter', pin: '' }],
  [
    'the PIN is refused as the decoy PIN',
    ['1234', '1234', '1234'],
    { kind: 'refused', step: 'decoy', pin: '1234' },
  ],
  [
    'a mistyped decoy PIN has to be chosen again, but not the PIN',
    ['1234', '1234', '5678', '5679'],
    { kind: 'refused', step: 'decoy', pin: '1234' },
  ],
  [
    'a repeated decoy PIN completes the setup',
    ['1234', '1234', '5678', '5678'],
    { kind: 'done', pin: '1234', decoyPin: '5678' },
  ],
])('%s', (_title, codes, expected) => {
  expect(enterCodes(...codes)).toEqual(expected);
});
