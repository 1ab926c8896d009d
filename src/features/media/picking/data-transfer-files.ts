import { toast } from '@/store/toast';

/** Returns files that were dropped or pasted. Folders look like files among them, but cannot be read. */
export function getDataTransferFiles({ items, files }: DataTransfer): File[] {
  const entries = [...items].filter(({ kind }) => kind === 'file').map((item) => item.webkitGetAsEntry());
  const readable = [...files].filter((_file, index) => !entries[index]?.isDirectory);
  if (readable.length < files.length) toast('Папки не отправляются — выберите файлы в них');
  return readable;
}
