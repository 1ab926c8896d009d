import Feather from '@expo/vector-icons/Feather';
import { type ReactNode, useState } from 'react';
import { Image, Pressable, StyleSheet, Text, View } from 'react-native';
import { appVersion as ownVersion } from '@/platform/device-info';
import { openUrl } from '@/platform/links';
import { getDesktopShell } from '@/session/desktop-shell';
import { ErrorLine } from '@/ui/error-line';
import { IconButton } from '@/ui/icon-button';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import appIcon from '../../../assets/logo.png';
import { useAppUpdateStore } from './app-update-store';
import { isNewerVersion } from './app-version';
import { LIGHT, LightButton, LightSheet } from './light-sheet';
import { getUpdateSource, type UpdateSource } from './update-source';
import { explainUpdate, formatUpdateDate, formatUpdateSize } from './update-texts';

type IconName = React.ComponentProps<typeof Feather>['name'];

/** Offers or requires an update. */
export function AppUpdateSheet() {
  const { installing, updateRequired, dismiss } = useAppUpdateStore();
  const [isAutoUpdateShown, setAutoUpdateShown] = useState(false);
  const canClose = () => !installing && !updateRequired;
  const close = () => {
    if (canClose()) dismiss();
  };
  const hideAutoUpdate = () => setAutoUpdateShown(false);
  /** Returns whether the sheet closes. From the page about automatic updates, it goes back instead. */
  const goBackOrClose = () => {
    if (!isAutoUpdateShown) return canClose();
    hideAutoUpdate();
    return false;
  };
  return (
    <LightSheet label="Обновление" canClose={goBackOrClose} onClosed={dismiss}>
      {isAutoUpdateShown ? (
        <AutomaticUpdates onBack={hideAutoUpdate} onClose={close} />
      ) : (
        <UpdateOffer onClose={close} onShowAutomatic={() => setAutoUpdateShown(true)} />
      )}
    </LightSheet>
  );
}

function UpdateOffer({ onClose, onShowAutomatic }: { onClose(): void; onShowAutomatic(): void }) {
  const update = useAppUpdateStore();
  const { installing, updateRequired, newVersion, newVersionCode, updateSizeBytes, storeSource } = update;
  const source = getUpdateSource(update);
  const current = getDesktopShell()?.appVersion || ownVersion;
  const unnamedVersion = newVersionCode ? 'доступна новая' : null;
  const version = newVersion && isNewerVersion(newVersion, current) ? newVersion : unnamedVersion;
  const install = () => {
    if (storeSource || !source?.page) void update.installUpdate();
    else openUrl(source.page).catch(() => {}); // the sheet stays open for another attempt
  };
  return (
    <>
      <Header name={source?.name ?? 'Обновление'} source={source} onClose={updateRequired ? null : onClose} />
      <Text style={styles.title} accessibilityRole="header">
        {updateRequired ? 'Версия больше не поддерживается' : 'Обновить приложение Kestrup?'}
      </Text>
      <Text style={styles.text}>{explainUpdate(updateRequired, update.updateReason)}</Text>
      <View style={styles.box}>
        <View style={styles.app}>
          <Image source={appIcon} style={styles.appIcon} accessible={false} />
          <Text style={styles.appName}>Kestrup</Text>
        </View>
        <InfoRow label="Версия" value={version} />
        <InfoRow
          label="Размер обновления"
          value={updateSizeBytes ? formatUpdateSize(updateSizeBytes) : null}
        />
        <InfoRow label="Дата обновления" value={formatUpdateDate(update.publishedAt)} />
        {storeSource === 'rustore' ? (
          <Pressable style={[styles.row, styles.lined]} onPress={onShowAutomatic} accessibilityRole="button">
            <Text style={styles.value}>Автообновление приложений</Text>
            <Feather name="chevron-right" size={18} color={LIGHT.secondary} />
          </Pressable>
        ) : null}
      </View>
      {installing ? <Text style={styles.text}>Загрузка… см. панель уведомлений</Text> : null}
      <ErrorLine text={update.errorMessage} style={styles.error} />
      <LightButton label="Обновить" busy={installing} onPress={install} />
      {updateRequired ? null : (
        <LightButton label="Не сейчас" quiet disabled={installing} onPress={onClose} />
      )}
    </>
  );
}

const AUTO_UPDATE_BENEFITS: [IconName, string][] = [
  ['refresh-cw', 'Пользуйтесь только актуальными версиями игр и приложений'],
  ['wifi', 'Сохраните время и трафик: новые версии скачаются сами по Wi-Fi'],
  ['settings', 'Настройте исключения, если хотите обновлять что-то только вручную'],
];

function AutomaticUpdates({ onBack, onClose }: { onBack(): void; onClose(): void }) {
  const source = getUpdateSource(useAppUpdateStore());
  return (
    <>
      <Header name="RuStore" onBack={onBack} onClose={onClose} />
      <Feather name="refresh-cw" size={48} color={LIGHT.accent} style={styles.symbol} />
      <Text style={styles.title} accessibilityRole="header">
        Включите автообновление приложений
      </Text>
      <View style={styles.box}>
        {AUTO_UPDATE_BENEFITS.map(([icon, text], index) => (
          <View key={icon} style={[styles.row, index > 0 && styles.lined]}>
            <Feather name={icon} size={20} color={LIGHT.accent} />
            <Text style={styles.point}>{text}</Text>
          </View>
        ))}
      </View>
      <LightButton label="Включить" onPress={() => void openUrl(source?.page ?? '').catch(() => {})} />
      <Text style={styles.footnote}>
        Откроется страница Kestrup в RuStore: автообновление включается там, в настройках приложений.
      </Text>
    </>
  );
}

interface HeaderProps {
  name: string;
  source?: UpdateSource | null;
  onBack?: () => void;
  onClose: (() => void) | null;
}

function Header({ name, source, onBack, onClose }: HeaderProps) {
  return (
    <View style={styles.header}>
      {onBack ? <SheetHeaderButton icon="arrow-left" label="Назад" onPress={onBack} /> : null}
      {source ? (
        <View style={[styles.badge, source.color ? { backgroundColor: source.color } : null]}>
          <MaterialCommunityIcons name={source.glyph} size={20} color="#FFFFFF" />
        </View>
      ) : null}
      <Text style={styles.source}>{name}</Text>
      {onClose ? <SheetHeaderButton icon="x" label="Закрыть" onPress={onClose} /> : null}
    </View>
  );
}

export function SheetHeaderButton({
  icon,
  label,
  onPress,
}: {
  icon: IconName;
  label: string;
  onPress(): void;
}) {
  return (
    <IconButton
      icon={icon}
      size={18}
      color={LIGHT.secondary}
      backgroundSize={32}
      backgroundColor={LIGHT.box}
      hitSlop={8}
      onPress={onPress}
      label={label}
    />
  );
}

function InfoRow({ label, value }: { label: string; value: string | null }): ReactNode {
  if (!value) return null;
  return (
    <View style={styles.row}>
      <Text style={styles.label}>{label}</Text>
      <Text style={styles.value}>{value}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  badge: {
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    backgroundColor: LIGHT.accent,
  },
  source: { flex: 1, color: LIGHT.text, fontSize: 16, fontWeight: '600' },
  title: { color: LIGHT.text, fontSize: 20, lineHeight: 26, fontWeight: '700' },
  text: { color: LIGHT.secondary, fontSize: 15, lineHeight: 21 },
  box: { padding: 14, gap: 10, borderRadius: 14, backgroundColor: LIGHT.box },
  app: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  appIcon: { width: 48, height: 48, borderRadius: 12 },
  appName: { color: LIGHT.text, fontSize: 17, fontWeight: '600' },
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  lined: { paddingTop: 10, borderTopWidth: 1, borderTopColor: LIGHT.line },
  label: { color: LIGHT.secondary, fontSize: 15 },
  value: { color: LIGHT.text, fontSize: 15 },
  point: { flex: 1, color: LIGHT.text, fontSize: 15, lineHeight: 20 },
  symbol: { alignSelf: 'center', paddingVertical: 8 },
  error: { color: LIGHT.danger },
  footnote: { color: LIGHT.secondary, fontSize: 13, lineHeight: 18, textAlign: 'center' },
});
