import { useIsFocused, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { onScreenMissing } from '@/platform/old-page';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { Waiting } from '@/ui/waiting';
import { useDetailPopupLayout } from '@/ui/wide-layout';

/** Most scripts are there before anybody sees that they were missing. */
const PATIENCE_MS = 300;

function useIsLate(): boolean {
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  const isOpen = useIsFocused();
  useEffect(() => {
    if (isLate && isOpen) onScreenMissing();
  }, [isLate, isOpen]);
  return isLate;
}

function ScreenOnItsWay({ hasHeader }: { hasHeader: boolean }) {
  const styles = useStyles();
  const isCard = useDetailPopupLayout();
  const router = useRouter();
  const isLate = useIsLate();
  if (!isLate || !router.canGoBack()) return null;
  return (
    <DetailPopupFrame title="">
      <View style={styles.screen}>
        {isCard || hasHeader ? null : <PhoneScreenHeader title="" />}
        <Waiting style={styles.waiting} />
      </View>
    </DetailPopupFrame>
  );
}

/** Until its script has come, a tab is empty. */
export function TabOnItsWay() {
  useIsLate();
  return null;
}

/** In place of a screen whose script is still to come: on a slow line, too, it can be left at any time. */
export const BareScreenOnItsWay = () => <ScreenOnItsWay hasHeader={false} />;

/** The same below a header that is there already. */
export const TitledScreenOnItsWay = () => <ScreenOnItsWay hasHeader />;

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  waiting: { marginTop: 40 },
}));
