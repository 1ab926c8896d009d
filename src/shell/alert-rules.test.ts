import { expect, test } from 'vitest';
import type { AppAlertButton, AppAlertOptions } from '@/store/alert-store';
import { alertRules } from './alert-rules';

const plain: AppAlertButton = { text: 'Да' };
const other: AppAlertButton = { text: 'Иначе' };
const cancel: AppAlertButton = { text: 'Отмена', style: 'cancel' };

test.each<[string, AppAlertButton[], AppAlertOptions | undefined, object]>([
  [
    'with one button closes without a choice, as if that button was pressed',
    [plain],
    undefined,
    { cancelable: true, closesOnBack: true, dismissTarget: plain },
  ],
  [
    'with two equal buttons requires a choice',
    [plain, other],
    undefined,
    { cancelable: false, closesOnBack: false },
  ],
  [
    'with a cancel button is cancelled by the back button, but not by a tap outside',
    [plain, cancel],
    undefined,
    { cancelable: false, closesOnBack: true, dismissTarget: cancel },
  ],
  [
    'made cancelable closes without running a handler',
    [plain, other],
    { cancelable: true },
    { closesOnBack: true, dismissTarget: undefined },
  ],
  [
    'with `cancelBelow` shows the cancel button below the others',
    [plain, other, cancel],
    { cancelBelow: true },
    { split: true },
  ],
  [
    'with `cancelBelow`, but no cancel button, shows all buttons in one row',
    [plain, other],
    { cancelBelow: true },
    { split: false, stacked: false },
  ],
])('an alert %s', (_name, buttons, options, expected) => {
  expect(alertRules({ id: 1, title: '', buttons, options })).toMatchObject(expected);
});
