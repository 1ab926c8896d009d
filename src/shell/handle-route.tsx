import { Redirect, Unmatched, useLocalSearchParams } from 'expo-router';
import { profilePath } from '@/features/navigation/deep-links';

/** "/@name" leads to the person's profile; any other path of one segment leads nowhere. */
export function HandleRoute() {
  const { handle, startapp } = useLocalSearchParams<{ handle: string; startapp?: string }>();
  const path = profilePath(handle, startapp);
  return path ? <Redirect href={path} /> : <Unmatched />;
}
