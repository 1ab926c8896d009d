import { useWidePageRedirect } from '@/ui/wide-layout';
import { ParentalPage } from './parental-page';

export function ParentalScreen() {
  return useWidePageRedirect('parental') ? null : <ParentalPage />;
}
