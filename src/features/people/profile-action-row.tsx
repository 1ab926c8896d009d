import Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import { Pressable, Text, View } from 'react-native';
import type { PublicProfile } from '@/model/types/people';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { useProfileActions } from './use-profile-actions';

interface ProfileActionRowProps {
  person: PublicProfile;
  /** The bot has a main mini app. */
  hasApp: boolean;
  actions: ReturnType<typeof useProfileActions>;
  onOpenNotifications(): void;
}

export function ProfileActionRow({ person, hasApp, actions, onOpenNotifications }: ProfileActionRowProps) {
  const { chat, isBusy, openChat, openApp, call } = actions;
  return (
    <View style={useStyles().row}>
      <ActionButton
        icon="message-circle"
        label={person.isBot && !chat ? 'Начать' : 'Чат'}
        onPress={openChat}
      />
      {hasApp ? <ActionButton icon="grid" label="Приложение" onPress={openApp} /> : null}
      <ActionButton
        icon={chat?.muted ? 'bell-off' : 'bell'}
        label="Звук"
        disabled={!chat || isBusy}
        onPress={onOpenNotifications}
      />
      {person.isBot ? null : (
        <>
          <ActionButton icon="phone" label="Звонок" disabled={isBusy} onPress={() => call('AUDIO')} />
          <ActionButton icon="video" label="Видео" disabled={isBusy} onPress={() => call('VIDEO')} />
        </>
      )}
    </View>
  );
}

interface ActionButtonProps {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  disabled?: boolean;
  destructive?: boolean;
  onPress(): void;
}

/** Round button above its label, for the few main actions of a page. */
export function ActionButton({ icon, label, disabled, destructive, onPress }: ActionButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      style={pressFade([styles.action, disabled && styles.disabled])}
      disabled={disabled}
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
    >
      <View style={styles.circle}>
        <Feather
          name={icon}
          size={22}
          color={disabled ? colors.textSecondary : destructive ? colors.danger : colors.accent}
        />
      </View>
      <Text style={styles.label} numberOfLines={1}>
        {label}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', justifyContent: 'center', gap: 18 },
  action: { flexShrink: 1, width: 68, alignItems: 'center', gap: 5 },
  disabled: { opacity: 0.5 },
  circle: {
    width: 48,
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 24,
    backgroundColor: colors.fillSubtle,
  },
  // The longest label is slightly wider than the button.
  label: { maxWidth: 84, marginHorizontal: -8, color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
}));
