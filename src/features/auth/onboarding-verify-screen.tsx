import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

/** Verification links only open the registration, which asks for the code from the email. */
export function OnboardingVerifyScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  useEffect(() => router.replace('/activate-invite'), [router]);
  return (
    <View style={styles.screen}>
      <ActivityIndicator color={colors.accent} />
      <Text style={styles.text}>Открываем регистрацию…</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    backgroundColor: colors.background,
  },
  text: { color: colors.textSecondary, fontSize: 15 },
}));
