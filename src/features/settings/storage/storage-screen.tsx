import { useWidePageRedirect } from '@/ui/wide-layout';
import { StoragePage } from './storage-page';

export function StorageScreen() {
  return useWidePageRedirect('storage') ? null : <StoragePage />;
}
