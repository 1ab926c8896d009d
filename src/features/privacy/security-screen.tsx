import { useWidePageRedirect } from '@/ui/wide-layout';
import { SecurityPage } from './security-page';

export function SecurityScreen() {
  return useWidePageRedirect('security') ? null : <SecurityPage />;
}
