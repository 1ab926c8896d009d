import { useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { Text } from 'react-native';
import { onAppStateChange } from '@/platform/app-state';
import {
  getBackgroundConnectionSettings,
  getCallRingtones,
  isIgnoringBatteryOptimizations,
  openBatteryOptimizationSettings,
  setRestartOnCloseEnabled,
} from '@/session/native-push';
import { toast } from '@/store/toast';
import { setBackgroundConnectionEnabled } from '@/tasks/background-connection';
import { SettingsPage, SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { createSettingsRoute } from '@/ui/wide-layout';
import { SwitchRow } from '../switch-row';
import { getRingtoneName } from './ringtone-texts';

const readNativeSettings = () => ({
  isUnrestricted: isIgnoringBatteryOptimizations(),
  connection: getBackgroundConnectionSettings(),
  ringtones: getCallRingtones(),
});

/**
 * Reads the native settings again when the user returns to the page or the app: they can change elsewhere.
 */
function useNativeSettings() {
  const [settings, setSettings] = useState(readNativeSettings);
  const refresh = useCallback(() => setSettings(readNativeSettings()), []);
  useFocusEffect(refresh);
  useEffect(() => onAppStateChange((appState) => appState === 'active' && refresh()), [refresh]);
  return {
    ...settings,
    refresh,
    updateConnection: (changes: Partial<typeof settings.connection>) =>
      setSettings((previous) => ({ ...previous, connection: { ...previous.connection, ...changes } })),
  };
}

/** Settings for how reliably messages and calls arrive while the app is closed. */
export function NotificationsPage() {
  const styles = useStyles();
  const router = useRouter();
  const { isUnrestricted, connection, ringtones, refresh, updateConnection } = useNativeSettings();

  const showBatterySettings = () => {
    if (!openBatteryOptimizationSettings()) toast('Не удалось открыть настройки батареи');
  };
  const changeConnection = (enabled: boolean) => {
    updateConnection({ enabled });
    if (!setBackgroundConnectionEnabled(enabled) && enabled) {
      toast('Не удалось включить сейчас — попробуйте ещё раз');
    }
    refresh();
  };
  const changeRestartOnClose = (restartOnClose: boolean) => {
    updateConnection({ restartOnClose });
    setRestartOnCloseEnabled(restartOnClose);
  };
  return (
    <SettingsPage title="Уведомления">
      <SettingsSection
        accentLabel
        label="Надёжность доставки"
        hint="Если уведомления приходят с опозданием или не приходят, пока приложение закрыто, отключите для него энергосбережение и включите фоновое соединение."
      >
        <SwitchRow
          title="Энергосбережение"
          hint={isUnrestricted ? 'Не ограничивает приложение' : 'Может блокировать уведомления'}
          value={isUnrestricted}
          onChange={showBatterySettings}
        />
        <SwitchRow
          title="Фоновое соединение"
          hint="Держать минимальную связь с сервером, когда приложение свёрнуто или закрыто. Сообщения и звонки придут, даже если push-уведомление задержится или потеряется. В шторке будет постоянное уведомление «На связи»."
          value={connection.enabled}
          onChange={changeConnection}
        />
        <SwitchRow
          title="Перезапуск при закрытии"
          hint="Снова подключаться, если система закрыла приложение, после перезагрузки телефона и обновления."
          value={connection.restartOnClose}
          disabled={!connection.enabled}
          onChange={changeRestartOnClose}
        />
      </SettingsSection>
      <SettingsSection accentLabel label="Звонки">
        <SettingsRow
          chevron
          title="Рингтон звонка"
          right={
            <Text style={styles.ringtone} numberOfLines={1}>
              {getRingtoneName(ringtones)}
            </Text>
          }
          onPress={() => router.push('/profile/ringtone')}
        />
      </SettingsSection>
    </SettingsPage>
  );
}

export const NotificationsScreen = createSettingsRoute('notifications', NotificationsPage);

const useStyles = makeStyles((colors) => ({
  ringtone: { maxWidth: '40%', color: colors.accent, fontSize: 15 }, // custom ringtones have long names
}));
