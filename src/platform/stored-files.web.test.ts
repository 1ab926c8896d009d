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
  ['has been modified since', 'NotReadableError', 'Source file not found'],
  ['has been deleted since', 'NotFoundError', 'Source file not found'],
  ['does not fit on the device', 'QuotaExceededError', 'refused'],
])('storing a picked file that %s fails with the right error', async (_, name, message) => {
  write.mockRejectedValue(new DOMException('refused', name));
  await expect(importFile(createFileUrl(new Blob(['sound'])), 'uploads/1')).rejects.toThrow(message);
});
