import { expect, test } from 'vitest';
import type { AppAlertButton, AppAlertOptions } from '@/store/alert-store';
import { alertRules } from './alert-rules';

const plain: AppAlertButton = { text: 'Да' };
const other: AppAlertButton = { text: 'Иначе' };
const cancel: AppAlertButton = { text: 'Отмена', style: 'cancel' };

test.each<[string, AppAlertButton[], AppAlertOptions | undefined, object]>([
  ['one button', [plain], undefined, { cancelable: true, closesOnBack: true, dismissTarget: plain }],
  ['two equal buttons', [plain, other], undefined, { cancelable: false, closesOnBack: false }],
  [
    'a cancel button',
    [plain, cancel],
    undefined,
    { cancelable: false, closesOnBack: true, dismissTarget: cancel },
  ],
  [
    'two buttons, made cancelable',
    [plain, other],
    { cancelable: true },
    { closesOnBack: true, dismissTarget: undefined },
  ],
  ['a cancel button below the others', [plain, other, cancel], { cancelBelow: true }, { split: true }],
  [
    'the option for a cancel button below the others, but without one',
    [plain, other],
    { cancelBelow: true },
    { split: false, stacked: false },
  ],
])("an alert's buttons decide how it is laid out and dismissed: %s", (_name, buttons, options, expected) => {
  expect(alertRules({ id: 1, title: '', buttons, options })).toMatchObject(expected);
});
