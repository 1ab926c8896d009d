import { useWidePageRedirect } from '@/ui/wide-layout';
import { PrivacyPage } from './privacy-page';

export function PrivacyScreen() {
  return useWidePageRedirect('privacy') ? null : <PrivacyPage />;
}
