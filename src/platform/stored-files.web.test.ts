import { expect, test, vi } from 'vitest';
import { createFileUrl } from './file-urls';
import { importFile } from './stored-files.web';

const write = vi.hoisted(() => vi.fn());
vi.hoisted(() => {
  const handle = { createWritable: async () => ({ write }) };
  const folder = { getDirectoryHandle: async () => folder, getFileHandle: async () => handle };
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => folder } });
});
vi.mock('./run-in-worker', () => ({ runInWorker: async () => true }));

test.each([
  ['has been modified since', 'Source file not found', 'NotReadableError'],
  ['has been deleted since', 'Source file not found', 'NotFoundError'],
  ['does not fit on the device', 'refused', 'QuotaExceededError'],
])('storing a picked file that %s fails with "%s"', async (_, message, browserError) => {
  write.mockRejectedValue(new DOMException('refused', browserError));
  await expect(importFile(createFileUrl(new Blob(['sound'])), 'uploads/1')).rejects.toThrow(message);
});
