import { Text, View } from 'react-native';
import {
  AUTO_DOWNLOAD_KINDS,
  AUTO_DOWNLOAD_MODES,
  type AutoDownloadKind,
  CACHE_SIZE_STEPS,
  MAX_AGE_STEPS,
  type StorageChanges,
} from '@/messaging/attachments/storage-settings';
import { SettingsPage, SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useConfirm } from '@/ui/use-confirm';
import { createSettingsRoute } from '@/ui/wide-layout';
import { KIND_LABELS, MODE_LABELS } from './categories';
import { formatAge, formatBytes, formatShortBytes } from './format-bytes';
import { StepPicker } from './step-picker';
import { UsageCard } from './usage-card';
import { UsageDonut } from './usage-donut';
import { type StorageState, useStorage } from './use-storage';

const MEDIA_STAYS_ON_SERVER =
  'Все медиа останутся на сервере, при необходимости вы сможете загрузить их снова.';

/** Settings for what the app stores on the device, and for how long. */
export function StoragePage() {
  const styles = useStyles();
  const storage = useStorage();
  const confirmDialog = useConfirm();
  const confirmClear = () =>
    confirmDialog.ask({
      title: `Очистить кэш (${formatBytes(storage.selectedSize)})`,
      message: MEDIA_STAYS_ON_SERVER,
      confirmLabel: 'Очистить кэш',
      destructive: true,
      onConfirm: () => void storage.clear(),
    });
  const changeLimits = async (limits: StorageChanges) => {
    const size = await storage.getSizeToDelete(limits);
    if (size <= 0) return storage.change(limits);
    confirmDialog.ask({
      title: `Удалить с устройства ${formatBytes(size)}?`,
      message: MEDIA_STAYS_ON_SERVER,
      confirmLabel: 'Удалить',
      destructive: true,
      onConfirm: () => void storage.change(limits),
    });
  };
  return (
    <SettingsPage title="Память устройства" overlay={confirmDialog.element}>
      <View style={styles.head}>
        <UsageDonut usage={storage.usage} categories={storage.categories} total={storage.total} />
        <Text style={styles.title} accessibilityRole="header">
          Использование памяти
        </Text>
      </View>
      <View>
        <UsageCard storage={storage} onClear={confirmClear} />
        <Text style={styles.hint}>
          Все медиа останутся на сервере — при необходимости они загрузятся снова, когда вы откроете чат.
        </Text>
      </View>
      <AutoDownloadSection storage={storage} />
      <SettingsSection hint="Фото, видео и файлы, которые вы не открывали дольше этого срока, будут удалены с устройства.">
        <View>
          <Text style={styles.cardTitle}>Автоудаление медиа</Text>
          <StepPicker
            label="Автоудаление медиа"
            steps={MAX_AGE_STEPS}
            value={storage.settings.maxAgeDays}
            format={formatAge}
            onChange={(maxAgeDays) => void changeLimits({ maxAgeDays })}
          />
        </View>
      </SettingsSection>
      <SettingsSection hint="Если кэш превысит этот размер, сначала удалятся медиа, которые вы дольше всего не открывали.">
        <View>
          <Text style={styles.cardTitle}>Максимальный размер кэша</Text>
          <StepPicker
            label="Максимальный размер кэша"
            steps={CACHE_SIZE_STEPS}
            value={storage.settings.maxCacheBytes}
            format={formatShortBytes}
            onChange={(maxCacheBytes) => void changeLimits({ maxCacheBytes })}
          />
        </View>
      </SettingsSection>
    </SettingsPage>
  );
}

export const StorageScreen = createSettingsRoute('storage', StoragePage);

function AutoDownloadSection({ storage }: { storage: StorageState }) {
  const styles = useStyles();
  const { autoDownload } = storage.settings;
  const selectNextMode = (kind: AutoDownloadKind) => {
    const nextIndex = AUTO_DOWNLOAD_MODES.indexOf(autoDownload[kind]) + 1;
    const mode = AUTO_DOWNLOAD_MODES[nextIndex % AUTO_DOWNLOAD_MODES.length]!;
    void storage.change({ autoDownload: { [kind]: mode } });
  };
  return (
    <SettingsSection
      label="Автоматическая загрузка"
      hint="Выбранные типы медиа загружаются сразу при открытии чата, но расход трафика вырастет. Нажмите на строку, чтобы сменить вариант."
    >
      {AUTO_DOWNLOAD_KINDS.map((kind) => (
        <SettingsRow
          key={kind}
          chevron
          title={KIND_LABELS[kind]}
          right={<Text style={styles.mode}>{MODE_LABELS[autoDownload[kind]]}</Text>}
          onPress={() => selectNextMode(kind)}
        />
      ))}
    </SettingsSection>
  );
}

const useStyles = makeStyles((colors) => ({
  head: { alignItems: 'center', gap: 14, paddingTop: 8 },
  title: { color: colors.text, fontSize: 18, fontWeight: '700' },
  cardTitle: { paddingHorizontal: 16, paddingTop: 14, color: colors.text, fontSize: 16 },
  mode: { color: colors.accent, fontSize: 15 },
  hint: { marginTop: 8, marginHorizontal: 4, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
