import { LoginScreen } from '@/features/auth/login-screen';
import { useHasInteracted } from '@/platform/user-interaction';
import { usePreloadScreen } from '@/shell/use-preload-screen';

const fetchChats = () => Promise.all([import('./(tabs)/_layout'), import('./(tabs)/chats')]);

export default function LoginRoute() {
  // Loaded only after the sign-in, they would delay the chats by another half second.
  usePreloadScreen(useHasInteracted() && fetchChats);
  return <LoginScreen />;
}
