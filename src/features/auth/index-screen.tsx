import { Redirect } from 'expo-router';
import { useAuthStore } from '@/store/auth-store';

export function Index() {
  const signedIn = useAuthStore((state) => state.status === 'authenticated');
  return <Redirect href={signedIn ? '/chats' : '/login'} />;
}
