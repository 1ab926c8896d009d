import type { ComponentProps, ReactNode } from 'react';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Button } from '@/ui/button';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ErrorLine } from '@/ui/error-line';
import { KeyboardAvoidingArea } from '@/ui/keyboard-avoiding-area';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useDetailPopupLayout } from '@/ui/wide-layout';

interface FormScreenProps {
  title: string;
  /** Title of the header that this component renders on phones. Without it, the route renders one. */
  pageTitle?: string;
  headerRight?: ReactNode;
  /** Latest error. Like the button, always visible below the fields. */
  error?: string | null;
  button?: ComponentProps<typeof Button>;
  children: ReactNode;
}

/** Form page: a card over the current screen if there is room, otherwise a screen. */
export function FormScreen({ title, pageTitle, headerRight, error, button, children }: FormScreenProps) {
  const styles = useStyles();
  const isPopup = useDetailPopupLayout();
  const { bottom } = useSafeAreaInsets();
  const hasBar = Boolean(error || button);
  return (
    <DetailPopupFrame title={title} headerRight={headerRight}>
      <KeyboardAvoidingArea style={styles.screen}>
        {!isPopup && pageTitle !== undefined ? (
          <PhoneScreenHeader title={pageTitle} right={headerRight} />
        ) : null}
        <ScrollView
          style={styles.scroller}
          contentContainerStyle={[styles.content, hasBar ? null : { paddingBottom: bottom + 24 }]}
          keyboardShouldPersistTaps="handled"
        >
          {children}
        </ScrollView>
        {hasBar ? (
          <View style={[styles.bar, { paddingBottom: bottom + 12 }]}>
            <ErrorLine text={error} style={styles.error} />
            {button ? <Button {...button} /> : null}
          </View>
        ) : null}
      </KeyboardAvoidingArea>
    </DetailPopupFrame>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  scroller: { flex: 1 },
  content: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 18, padding: 16, paddingBottom: 24 },
  bar: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 10, paddingHorizontal: 16, paddingTop: 10 },
  error: { textAlign: 'center' },
}));
