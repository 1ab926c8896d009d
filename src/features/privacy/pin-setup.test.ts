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
  [['1234', '1234'], { kind: 'next', step: 'decoy', pin: '1234' }],
  [['1234', '4321'], { kind: 'refused', step: 'enter', pin: '' }],
  [['1234', '1234', '1234'], { kind: 'refused', step: 'decoy', pin: '1234' }],
  [['1234', '1234', '5678', '5679'], { kind: 'refused', step: 'decoy', pin: '1234' }],
  [['1234', '1234', '5678', '5678'], { kind: 'done', pin: '1234', decoyPin: '5678' }],
])('entering %j ends the setup at the expected step', (codes, expected) => {
  expect(enterCodes(...codes)).toEqual(expected);
});
