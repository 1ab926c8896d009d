import { Redirect, useLocalSearchParams } from 'expo-router';
import { Index } from '@/features/auth/index-screen';
import { profilePath } from '@/features/navigation/deep-links';

/** "/@name" leads to the person's profile; any other path of one segment leads to the chats. */
export function HandleRoute() {
  const { handle, startapp } = useLocalSearchParams<{ handle: string; startapp?: string }>();
  const path = profilePath(handle, startapp);
  return path ? <Redirect href={path} /> : <Index />;
}
