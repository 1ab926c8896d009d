import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { SectionLabel } from '@/ui/section-label';
import { makeStyles } from '@/ui/theme/make-styles';
import { AppLockSection } from './app-lock-section';
import { KeyBackupSection } from './key-backup-section';
import { PasswordSection } from './password-section';

export function SecurityPage() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={styles.page}>
      <PhoneScreenHeader title="Безопасность" />
      <ScrollView
        keyboardShouldPersistTaps="handled"
        automaticallyAdjustKeyboardInsets
        contentContainerStyle={[styles.column, { paddingBottom: bottom + 32 }]}
      >
        <PasswordSection />
        <KeyBackupSection />
        <View>
          <SectionLabel>Вход по коду</SectionLabel>
          <AppLockSection />
        </View>
      </ScrollView>
      <BottomNavScrim />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.background },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 24, padding: 16 },
}));
