import { useWidePageRedirect } from '@/ui/wide-layout';
import { AccountPage } from './account-page';

export function AccountScreen() {
  return useWidePageRedirect('account') ? null : <AccountPage />;
}
