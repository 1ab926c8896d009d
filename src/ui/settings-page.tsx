import { type ComponentRef, type ReactNode, useEffect, useRef } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BottomNavScrim } from './bottom-sheet';
import { Card } from './cards';
import { KeyboardAvoidingArea } from './keyboard-avoiding-area';
import { PhoneScreenHeader } from './screen-header';
import { SectionLabel } from './section-label';
import { makeStyles } from './theme/make-styles';

interface SettingsPageProps {
  title: string;
  /** Dialogs and sheets that cover the page. */
  overlay?: ReactNode;
  /** Sections. */
  children: ReactNode;
  /** The error that `children` display at their top, if any. The page scrolls up to it. */
  error?: string | null;
}

export function SettingsPage({ title, overlay, children, error }: SettingsPageProps) {
  const styles = useStyles();
  const page = useRef<ComponentRef<typeof ScrollView>>(null);
  useEffect(() => {
    if (error) page.current?.scrollTo({ y: 0 });
  }, [error]);
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={styles.page}>
      <PhoneScreenHeader title={title} />
      <KeyboardAvoidingArea style={styles.fill}>
        <ScrollView
          ref={page}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={[styles.column, { paddingBottom: bottom + 32 }]}
        >
          {children}
        </ScrollView>
      </KeyboardAvoidingArea>
      <BottomNavScrim />
      {overlay}
    </View>
  );
}

interface SettingsSectionProps {
  label?: string;
  accentLabel?: boolean;
  /** Displayed below the card. */
  hint?: string;
  /** Rows. */
  children: ReactNode;
}

export function SettingsSection({ label, accentLabel, hint, children }: SettingsSectionProps) {
  const styles = useStyles();
  return (
    <View>
      {label ? <SectionLabel accent={accentLabel}>{label}</SectionLabel> : null}
      <Card divided>{children}</Card>
      {hint ? <Text style={styles.hint}>{hint}</Text> : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.background },
  fill: { flex: 1 },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 24, padding: 16 },
  hint: { marginTop: 8, marginHorizontal: 4, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
