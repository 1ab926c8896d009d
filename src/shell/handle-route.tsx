import { Redirect, useLocalSearchParams } from 'expo-router';
import { Index } from '@/features/auth/index-screen';
import { getProfilePath } from '@/features/navigation/deep-links';

/** Redirects "/@name" to the profile, and any other path of one segment to the chats. */
export function HandleRoute() {
  const { handle, startapp } = useLocalSearchParams<{ handle: string; startapp?: string }>();
  const path = getProfilePath(handle, startapp);
  return path ? <Redirect href={path} /> : <Index />;
}
