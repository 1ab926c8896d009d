import Feather from '@expo/vector-icons/Feather';
import { type ComponentProps, useEffect, useState } from 'react';
import { Pressable, ScrollView, Text, View } from 'react-native';
import { formatFileSize } from '@/model/contents/attachments';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { fileExtension } from './file-types';
import { loadRecentFiles, type RecentFile } from './recent-files';

const BADGE_COLORS = ['#4C9BE8', '#E5605C', '#E8B84C', '#4CAF7A', '#9A6BE0'];

interface FilesPageProps {
  onPickFile(): void;
  onPickGallery(): void;
  onPickCamera(): void;
  /** Omit to hide recent files. */
  onPickRecent?(file: RecentFile): void;
  bottomInset: number;
}

export function FilesPage({ bottomInset, onPickRecent, ...props }: FilesPageProps) {
  const styles = useStyles();
  const recent = useRecentFiles(onPickRecent !== undefined);
  return (
    <ScrollView contentContainerStyle={{ paddingBottom: bottomInset }} keyboardShouldPersistTaps="always">
      <FileSourceRow
        icon="folder"
        color="#4C9BE8"
        title="Внутреннее хранилище"
        subtitle="Поиск в файловой системе"
        onPress={props.onPickFile}
      />
      <FileSourceRow
        icon="image"
        color="#4CAF7A"
        title="Галерея"
        subtitle="Фото и видео с устройства"
        onPress={props.onPickGallery}
      />
      <FileSourceRow
        icon="camera"
        color="#E5605C"
        title="Камера"
        subtitle="Снять фото прямо сейчас"
        onPress={props.onPickCamera}
      />
      {recent.length > 0 ? (
        <Text style={styles.heading} accessibilityRole="header">
          Недавние файлы
        </Text>
      ) : null}
      {recent.map((file) => (
        <RecentFileRow key={file.path} file={file} onPress={() => onPickRecent?.(file)} />
      ))}
    </ScrollView>
  );
}

function useRecentFiles(isEnabled: boolean): RecentFile[] {
  const [files, setFiles] = useState<RecentFile[]>([]);
  useEffect(() => {
    if (isEnabled) loadRecentFiles().then(setFiles, () => {}); // on failure, none are offered
  }, [isEnabled]);
  return files;
}

interface FileSourceRowProps {
  icon: ComponentProps<typeof Feather>['name'];
  color: string;
  title: string;
  subtitle: string;
  onPress(): void;
}

function FileSourceRow({ icon, color, title, subtitle, onPress }: FileSourceRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable accessibilityRole="button" style={pressFill(styles.row, colors.fillSubtle)} onPress={onPress}>
      <View style={[styles.badge, styles.round, { backgroundColor: color }]}>
        <Feather name={icon} size={20} color="#FFFFFF" />
      </View>
      <View style={styles.texts}>
        <Text style={styles.title}>{title}</Text>
        <Text style={styles.subtitle}>{subtitle}</Text>
      </View>
    </Pressable>
  );
}

function RecentFileRow({ file, onPress }: { file: RecentFile; onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const extension = fileExtension(file.name);
  // Files of the same type have the same colour.
  const colorIndex = extension ? extension.charCodeAt(0) % BADGE_COLORS.length : 0;
  return (
    <Pressable accessibilityRole="button" style={pressFill(styles.row, colors.fillSubtle)} onPress={onPress}>
      <View style={[styles.badge, { backgroundColor: BADGE_COLORS[colorIndex] }]}>
        <Text style={styles.extension}>{extension.slice(0, 4) || '?'}</Text>
      </View>
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {file.name}
        </Text>
        <Text style={styles.subtitle}>{formatFileSize(file.size)}</Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingHorizontal: 16, paddingVertical: 9 },
  badge: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 10 },
  round: { borderRadius: 22 },
  extension: { color: '#FFFFFF', fontSize: 13, fontWeight: '700' },
  texts: { flex: 1, gap: 2 },
  title: { color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '500' },
  subtitle: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  heading: {
    paddingHorizontal: 16,
    paddingTop: 16,
    paddingBottom: 6,
    color: colors.textSecondary,
    fontSize: 13,
    fontWeight: '600',
  },
}));
