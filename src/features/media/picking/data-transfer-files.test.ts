import { expect, test } from 'vitest';
import { useMediaToastStore } from '@/store/media-toast-store';
import { getDataTransferFiles } from './data-transfer-files';

test('a folder dropped among files is skipped, and the user is notified', () => {
  const files = ['Отпуск', 'план.txt'].map((name) => new File([], name));
  const items = [
    { kind: 'string', webkitGetAsEntry: () => null },
    { kind: 'file', webkitGetAsEntry: () => ({ isDirectory: true }) },
    { kind: 'file', webkitGetAsEntry: () => ({ isDirectory: false }) },
  ];
  expect(getDataTransferFiles({ items, files } as unknown as DataTransfer)).toEqual([files[1]]);
  expect(JSON.stringify(useMediaToastStore.getState())).toContain('Папки не отправляются');
});
