import { ActivityIndicator, Text, View } from 'react-native';
import { buildQrLoginPayload } from '@/model/qr-login-payload';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { AuthLink } from './form-controls';
import { QrCode } from './qr-code';
import { resetNavigation } from './reset-navigation';
import { type QrLoginState, useQrLogin } from './use-qr-login';

const CODE_SIZE = 220;
const PLACEHOLDER = 'kestrup://qr-login?t=placeholder-placeholder-placeholder-placeholder';
const LOGO = require('../../../assets/logo.png');

export function QrLoginPanel({ onUsePassword }: { onUsePassword(): void }) {
  const styles = useStyles();
  const { state, refresh } = useQrLogin(() => resetNavigation('/chats'));
  const isExpired = state.kind === 'expired';
  return (
    <View style={styles.panel}>
      <CodeBox state={state} onRefresh={refresh} />
      <Text style={styles.title} accessibilityRole="header">
        {isExpired ? 'QR-код устарел' : 'Войдите по QR-коду'}
      </Text>
      <Text style={styles.subtitle}>
        {isExpired
          ? (state.error ?? 'Обновите его, чтобы войти в профиль')
          : 'Откройте приложение на телефоне: Профиль → Устройства → Подключить устройство и наведите камеру на QR-код'}
      </Text>
      <View style={styles.link}>
        <AuthLink label="Войти по email и паролю" onPress={onUsePassword} />
      </View>
    </View>
  );
}

function CodeBox({ state, onRefresh }: { state: QrLoginState; onRefresh(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (state.kind === 'ready') {
    return (
      <View style={styles.box}>
        <QrCode value={buildQrLoginPayload(state.token)} size={CODE_SIZE} logo={LOGO} />
      </View>
    );
  }
  if (state.kind === 'loading') {
    return (
      <View style={[styles.box, styles.empty]}>
        <ActivityIndicator color={colors.accent} />
      </View>
    );
  }
  return (
    <View style={[styles.box, styles.empty]}>
      <View style={styles.stale} aria-hidden>
        <QrCode value={PLACEHOLDER} size={CODE_SIZE} logo={LOGO} />
      </View>
      <IconButton
        icon="refresh-cw"
        size={22}
        color={colors.onAccent}
        label="Обновить QR-код"
        style={styles.refresh}
        onPress={onRefresh}
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  panel: { alignItems: 'center', gap: 10 },
  box: { width: CODE_SIZE, height: CODE_SIZE, marginBottom: 12, overflow: 'hidden', borderRadius: 14 },
  empty: { alignItems: 'center', justifyContent: 'center', backgroundColor: colors.surface },
  stale: { position: 'absolute', opacity: 0.55, filter: 'blur(7px)' },
  refresh: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    backgroundColor: colors.accent,
  },
  title: { color: colors.text, fontSize: 20, fontWeight: '700', textAlign: 'center' },
  subtitle: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  link: { marginTop: 16 },
}));
