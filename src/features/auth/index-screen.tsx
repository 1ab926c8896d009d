import { Redirect } from 'expo-router';
import { ActivityIndicator, View } from 'react-native';
import { useAuthStore } from '@/store/auth-store';
import { useTheme } from '@/ui/theme/use-theme';

export function Index() {
  const { colors } = useTheme();
  const status = useAuthStore((state) => state.status);
  if (status !== 'bootstrapping') return <Redirect href={status === 'authenticated' ? '/chats' : '/login'} />;
  return (
    <View
      style={{ flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.background }}
    >
      <ActivityIndicator color={colors.accent} />
    </View>
  );
}
