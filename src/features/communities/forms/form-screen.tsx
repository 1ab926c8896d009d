import type { ComponentProps, ReactNode } from 'react';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Button } from '@/ui/button';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ErrorLine } from '@/ui/error-line';
import { KeyboardRoom } from '@/ui/keyboard-room';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useDetailPopupLayout } from '@/ui/wide-layout';

interface FormScreenProps {
  title: string;
  /** On phones, where the page has a header of its own. Without it the route draws one. */
  pageTitle?: string;
  headerRight?: ReactNode;
  /** What went wrong last. Like the button it stands below the fields, always in view. */
  error?: string | null;
  button?: ComponentProps<typeof Button>;
  children: ReactNode;
}

/** A page of fields: a card over the current screen where there is room, else a screen. */
export function FormScreen({ title, pageTitle, headerRight, error, button, children }: FormScreenProps) {
  const styles = useStyles();
  const isPopup = useDetailPopupLayout();
  const { bottom } = useSafeAreaInsets();
  const hasBar = Boolean(error || button);
  return (
    <DetailPopupFrame title={title} headerRight={headerRight}>
      <KeyboardRoom style={styles.screen}>
        {isPopup || pageTitle === undefined ? null : (
          <PhoneScreenHeader title={pageTitle} right={headerRight} />
        )}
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
      </KeyboardRoom>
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
