import { expect, test } from 'vitest';
import { appAlert, useAppAlertStore } from './alert-store';

test('alerts wait in order, with one to three buttons each', () => {
  appAlert('Первый', '');
  appAlert('Второй', 'Текст', []);
  appAlert(
    'Третий',
    undefined,
    ['1', '2', '3', '4'].map((text) => ({ text })),
  );
  const { queue, shift } = useAppAlertStore.getState();
  expect(
    queue.map(({ title, message, buttons }) => [title, message, buttons.map(({ text }) => text)]),
  ).toEqual([
    ['Первый', undefined, ['ОК']],
    ['Второй', 'Текст', ['ОК']],
    ['Третий', undefined, ['1', '2', '3']],
  ]);
  expect(new Set(queue.map(({ id }) => id)).size).toBe(3);
  shift();
  expect(useAppAlertStore.getState().queue[0]?.title).toBe('Второй');
});
