import { sha256 } from '@/platform/sha256';
import { decryptCipherRecord, encryptCipherRecord } from './attachment-records';

export type RecordTask =
  | { task: 'seal' | 'open'; bytes: Uint8Array; index: number; key: Uint8Array }
  | { task: 'digest'; bytes: Uint8Array };

const page = self as unknown as Worker;

async function runTask(request: RecordTask): Promise<Uint8Array> {
  if (request.task === 'digest') return sha256(request.bytes);
  const { task, bytes, index, key } = request;
  return task === 'seal' ? encryptCipherRecord(bytes, key, index) : decryptCipherRecord(bytes, key, index);
}

page.onmessage = ({ data }: MessageEvent<RecordTask & { id: number }>) => {
  const { id } = data;
  runTask(data).then(
    (bytes) => page.postMessage({ id, bytes }, [bytes.buffer]),
    ({ name, message }: Error) => page.postMessage({ id, error: { name, message } }),
  );
};
