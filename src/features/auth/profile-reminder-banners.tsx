import Feather from '@expo/vector-icons/Feather';
import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import { Pressable, Text, View } from 'react-native';
import { phoneNeedsVerification } from '@/model/profile-rules';
import type { SessionUser } from '@/model/types/session';
import { useAuthStore } from '@/store/auth-store';
import { useProfileRemindersStore } from '@/store/profile-reminders-store';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface ReminderCardProps {
  icon: string;
  title: string;
  subtitle: string;
  warning?: boolean;
  onDismiss?(): void;
}

/** Reminder that opens the account page. */
export function ReminderCard({ icon, title, subtitle, warning, onDismiss }: ReminderCardProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  return (
    <Pressable
      accessibilityRole="button"
      style={({ pressed }) => [styles.card, warning && styles.warning, pressed && styles.pressed]}
      onPress={() => router.push('/profile/account')}
    >
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {title} {icon}
        </Text>
        <Text style={styles.subtitle} numberOfLines={2}>
          {subtitle}
        </Text>
      </View>
      {onDismiss ? (
        <IconButton
          icon="x"
          size={18}
          color={colors.textSecondary}
          hitSlop={12}
          label="Скрыть напоминание"
          onPress={onDismiss}
        />
      ) : (
        <Feather name="chevron-right" size={20} color={colors.textSecondary} />
      )}
    </Pressable>
  );
}

function PhoneVerificationCard() {
  return (
    <ReminderCard
      icon="❗"
      title="Подтвердите номер телефона"
      subtitle="Скоро доступ к приложению без подтверждённого номера будет закрыт"
      warning
    />
  );
}

const hasUnconfirmedPhone = (user: SessionUser | null) =>
  Boolean(user?.phone?.trim()) && phoneNeedsVerification(user);

/** Only the phone verification reminder, for the lists in other tabs. */
export function PhoneVerificationBanner() {
  const styles = useStyles();
  const user = useAuthStore((state) => state.user);
  if (!hasUnconfirmedPhone(user)) return null;
  return (
    <View style={styles.stack}>
      <PhoneVerificationCard />
    </View>
  );
}

/** Reminders about missing profile data, shown above the chats. */
export function ProfileReminderBanners() {
  const styles = useStyles();
  const user = useAuthStore((state) => state.user);
  const { dismissed, load, dismissBirthday, dismissPhone } = useProfileRemindersStore();
  useEffect(() => void load(), [load]);
  if (!user || !dismissed) return null;
  const needsPhoneVerification = hasUnconfirmedPhone(user);
  const needsBirthday = !user.birthday && !dismissed.birthdayReminderDismissed;
  const needsPhone = !user.phone && !dismissed.phoneReminderDismissed;
  if (!needsPhoneVerification && !needsBirthday && !needsPhone) return null;

  return (
    <View style={styles.stack}>
      {needsPhoneVerification ? <PhoneVerificationCard /> : null}
      {needsBirthday ? (
        <ReminderCard
          icon="🎂"
          title="Укажите свой день рождения!"
          subtitle="Контакты будут знать, когда Вас поздравить"
          onDismiss={dismissBirthday}
        />
      ) : null}
      {needsPhone ? (
        <ReminderCard
          icon="📱"
          title="Укажите номер телефона!"
          subtitle="Чтобы друзья могли найти вас в приложении"
          onDismiss={dismissPhone}
        />
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  stack: { gap: 6, marginHorizontal: 12, marginVertical: 6 },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  warning: { borderColor: colors.danger },
  pressed: { opacity: 0.7 },
  texts: { flex: 1, gap: 2 },
  title: { color: colors.text, fontSize: 14, fontWeight: '600' },
  subtitle: { color: colors.textSecondary, fontSize: 13, lineHeight: 17 },
}));
