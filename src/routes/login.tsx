import { LoginScreen } from '@/features/auth/login-screen';
import { useIsPageUsed } from '@/platform/page-use';
import { useFetchedAhead } from '@/shell/use-fetched-ahead';

const fetchChats = () => Promise.all([import('./(tabs)/_layout'), import('./(tabs)/chats')]);

export default function LoginRoute() {
  // Fetched after the sign-in, they would keep the chats away for half a second more.
  useFetchedAhead(useIsPageUsed() && fetchChats);
  return <LoginScreen />;
}
