import { decryptCipherRecord, encryptCipherRecord } from './attachment-records';

interface Question {
  id: number;
  task: 'seal' | 'open';
  bytes: Uint8Array;
  index: number;
  key: Uint8Array;
}

const page = self as unknown as Worker;

page.onmessage = ({ data: { id, task, bytes, index, key } }: MessageEvent<Question>) => {
  try {
    const done =
      task === 'seal' ? encryptCipherRecord(bytes, index, key) : decryptCipherRecord(bytes, key, index);
    page.postMessage({ id, bytes: done }, [done.buffer]);
  } catch (error) {
    const { name, message } = error as Error;
    page.postMessage({ id, error: { name, message } });
  }
};
