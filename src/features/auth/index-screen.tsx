import { Redirect } from 'expo-router';
import { useAuthStore } from '@/store/auth-store';

export function Index() {
  const isSignedIn = useAuthStore((state) => state.status === 'authenticated');
  return <Redirect href={isSignedIn ? '/chats' : '/login'} />;
}
