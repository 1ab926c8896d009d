import { Pressable, Text } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Sheet } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import type { ImportantIssue } from './use-important-issues';

interface IssuesSheetProps {
  visible: boolean;
  issues: ImportantIssue[];
  onChoose(issue: ImportantIssue): void;
  onClose(): void;
}

export function IssuesSheet({ visible, issues, onChoose, onClose }: IssuesSheetProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  return (
    <Sheet
      label="Важное"
      header={null}
      visible={visible}
      onClosed={onClose}
      style={[styles.sheet, { paddingBottom: bottom + 12 }]}
    >
      <Text style={styles.title} accessibilityRole="header">
        Важное
      </Text>
      <Text style={styles.text}>Без этого приложение работает не полностью. Что настроить?</Text>
      {issues.map((issue) => (
        <Pressable
          key={issue.kind}
          accessibilityRole="button"
          style={styles.row}
          onPress={() => onChoose(issue)}
        >
          <Text style={styles.rowText}>{issue.title}</Text>
        </Pressable>
      ))}
      <Pressable accessibilityRole="button" style={styles.row} onPress={onClose}>
        <Text style={styles.later}>Позже</Text>
      </Pressable>
    </Sheet>
  );
}

const useStyles = makeStyles((colors) => ({
  sheet: { flexShrink: 0, maxWidth: 480, padding: 20 },
  title: { color: colors.text, fontSize: 18, fontWeight: '700' },
  text: { marginTop: 6, marginBottom: 8, color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  row: { paddingVertical: 14 },
  rowText: { color: colors.accent, fontSize: 16, fontWeight: '600' },
  later: { color: colors.textSecondary, fontSize: 16 },
}));
