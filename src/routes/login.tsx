import { LoginScreen } from '@/features/auth/login-screen';
import { useIsPageUsed } from '@/platform/page-use';
import { useFetchedAhead } from '@/shell/use-fetched-ahead';

const fetchChats = () => Promise.all([import('./(tabs)/_layout'), import('./(tabs)/chats')]);

export default function LoginRoute() {
  // Loaded only after the sign-in, they would delay the chats by another half second.
  useFetchedAhead(useIsPageUsed() && fetchChats);
  return <LoginScreen />;
}
