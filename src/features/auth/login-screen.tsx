import { Redirect, useRouter } from 'expo-router';
import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { Keyboard, Pressable, type ScrollView, Text, View } from 'react-native';
import { getLastKnownDisplayName } from '@/session/secure-vault';
import { useAuthStore } from '@/store/auth-store';
import { QrGlyph } from '@/ui/glyphs';
import { hitArea } from '@/ui/hit-area';
import { lazyComponent } from '@/ui/lazy-component';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getAuthErrorMessage } from './account-errors';
import { AuthPage } from './auth-page';
import {
  AuthButton,
  AuthErrorBanner,
  AuthFieldCard,
  AuthLink,
  AuthScreenHeader,
  AuthTextField,
} from './form-controls';
import { openInfoPage } from './info-pages';
import { checkLoginForm } from './login-rules';
import { alertMissingKeys } from './missing-keys';
import { resetNavigation } from './reset-navigation';

const QrLoginPanel = lazyComponent(
  () => import('./qr-login-panel').then((file) => file.QrLoginPanel),
  ({ onUsePassword }) => <AuthLink label="Войти по email и паролю" onPress={onUsePassword} />,
  { isUserWaiting: true },
);

export function LoginScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const greeting = useGreeting();
  const [form, setForm] = useState({ email: '', password: '' });
  const [hasSubmitted, setHasSubmitted] = useState(false);
  const [busy, setBusy] = useState(false);
  const [banner, setBanner] = useState<string | null>(null);
  const [usesQrCode, setUsesQrCode] = useState(false);
  const page = useRef<ComponentRef<typeof ScrollView>>(null);
  const errors = hasSubmitted ? checkLoginForm(form) : {};
  // Redirects only users who arrive signed in; after a sign-in here, `submit` navigates.
  const [wasSignedIn] = useState(() => useAuthStore.getState().status === 'authenticated');
  // A registration above this screen has just finished: the old form must not flash on the way to the chats.
  const isJustRegistered = useAuthStore((state) => state.status === 'authenticated') && !busy;

  const submit = async () => {
    setHasSubmitted(true);
    if (busy || Object.keys(checkLoginForm(form)).length > 0) return;
    setBusy(true);
    setBanner(null);
    try {
      await useAuthStore.getState().login(form.email.trim(), form.password);
      Keyboard.dismiss();
      resetNavigation('/chats');
      void alertMissingKeys();
    } catch (error) {
      setBanner(getAuthErrorMessage(error, 'login'));
      setBusy(false);
      page.current?.scrollTo({ y: 0 }); // in a short window the banner may be scrolled out of view
    }
  };

  if (wasSignedIn) return <Redirect href="/chats" />;
  if (isJustRegistered) return <AuthPage>{null}</AuthPage>;
  if (usesQrCode) {
    return (
      <AuthPage>
        <QrLoginPanel onUsePassword={() => setUsesQrCode(false)} />
      </AuthPage>
    );
  }
  return (
    <AuthPage ref={page}>
      <AuthScreenHeader title={greeting} subtitle="Продолжайте в своём пространстве возможностей." />
      <AuthErrorBanner message={banner} />
      <AuthFieldCard>
        <AuthTextField
          icon="mail"
          placeholder="Email или телефон"
          value={form.email}
          onChangeText={(email) => setForm((previous) => ({ ...previous, email }))}
          keyboardType="email-address"
          autoCapitalize="none"
          autoCorrect={false}
          autoComplete="username"
          error={errors.email}
          divider
        />
        <AuthTextField
          icon="lock"
          placeholder="Пароль"
          value={form.password}
          onChangeText={(password) => setForm((previous) => ({ ...previous, password }))}
          onSubmitEditing={submit}
          autoCapitalize="none"
          autoComplete="current-password"
          error={errors.password}
          secureToggle
        />
      </AuthFieldCard>
      <View style={styles.actions}>
        <AuthButton label="Войти" busy={busy} onPress={submit} />
        <View style={styles.links}>
          <AuthLink label="Забыли пароль?" onPress={() => router.push('/forgot-password')} />
          <Text style={styles.bar}>|</Text>
          <AuthLink label="Зарегистрироваться" onPress={() => router.push('/activate-invite')} />
        </View>
        <Pressable accessibilityRole="button" style={styles.qrButton} onPress={() => setUsesQrCode(true)}>
          <QrGlyph size={20} color={colors.text} />
          <Text style={styles.qrText}>Войти по QR-коду</Text>
        </Pressable>
        <Pressable accessibilityRole="link" {...hitArea(8)} onPress={() => openInfoPage('privacy.html')}>
          <Text style={styles.policy}>Политика конфиденциальности</Text>
        </Pressable>
      </View>
    </AuthPage>
  );
}

/** Returns a greeting for the last user signed in on this device. */
function useGreeting(): string {
  const [name, setName] = useState<string | null>(null);
  useEffect(() => {
    getLastKnownDisplayName().then(setName, () => {});
  }, []);
  return name ? `С возвращением, ${name}!` : 'Добро пожаловать в онлайн!';
}

const useStyles = makeStyles((colors) => ({
  actions: { gap: 16, marginTop: 16 },
  links: { flexDirection: 'row', justifyContent: 'center', flexWrap: 'wrap', gap: 10 },
  bar: { color: colors.border, fontSize: 15 },
  qrButton: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    minHeight: 48,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: colors.border,
  },
  qrText: { color: colors.text, fontSize: 15, fontWeight: '600' },
  policy: {
    color: colors.textSecondary,
    fontSize: 12,
    textAlign: 'center',
    textDecorationLine: 'underline',
  },
}));
