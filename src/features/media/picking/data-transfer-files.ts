import { toast } from '@/store/toast';

/**
 * Returns dropped or pasted files. Skips folders, which the browser also lists as files but cannot read, and
 * informs the user.
 */
export function getDataTransferFiles({ items, files }: DataTransfer): File[] {
  const entries = [...items].filter(({ kind }) => kind === 'file').map((item) => item.webkitGetAsEntry());
  const readable = [...files].filter((_file, index) => !entries[index]?.isDirectory);
  if (readable.length < files.length) toast('Папки не отправляются — выберите файлы в них');
  return readable;
}
