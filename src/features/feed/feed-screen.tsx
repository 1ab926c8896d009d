import { useWideLayout } from '@/ui/wide-layout';
import { PhoneFeed } from './screens/phone-feed';
import { WideFeed } from './screens/wide-feed';

export function FeedScreen() {
  return useWideLayout() ? <WideFeed /> : <PhoneFeed />;
}
