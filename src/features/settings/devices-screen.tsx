import { useWidePageRedirect } from '@/ui/wide-layout';
import { DevicesPage } from './devices-page';

export function DevicesScreen() {
  return useWidePageRedirect('devices') ? null : <DevicesPage />;
}
