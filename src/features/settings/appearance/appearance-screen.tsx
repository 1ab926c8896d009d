import { useWidePageRedirect } from '@/ui/wide-layout';
import { AppearancePage } from './appearance-page';

export function AppearanceScreen() {
  return useWidePageRedirect('appearance') ? null : <AppearancePage />;
}
