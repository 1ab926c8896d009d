import { useIsFocused, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { reportMissingScreen } from '@/platform/outdated-build';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useDetailPopupLayout } from '@/ui/wide-layout';

/** Most code has loaded before the user notices that it was missing. */
const PLACEHOLDER_DELAY_MS = 300;

/** Returns whether the screen's code is late, and reports it as missing while the screen is open. */
function useReportIfLate(): boolean {
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), PLACEHOLDER_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  const isOpen = useIsFocused();
  useEffect(() => {
    if (isLate && isOpen) reportMissingScreen();
  }, [isLate, isOpen]);
  return isLate;
}

function ScreenPlaceholder({ hasHeader }: { hasHeader: boolean }) {
  const styles = useStyles();
  const isCard = useDetailPopupLayout();
  const router = useRouter();
  const isLate = useReportIfLate();
  if (!isLate || !router.canGoBack()) return null;
  return (
    <DetailPopupFrame title="">
      <View style={styles.screen}>
        {isCard || hasHeader ? null : <PhoneScreenHeader title="" />}
        <LoadingPlaceholder style={styles.waiting} />
      </View>
    </DetailPopupFrame>
  );
}

/** Empty tab while its code is loading. */
export function TabPlaceholder() {
  useReportIfLate();
  return null;
}

/** Shown while a screen's code loads. The user can leave it at any time, even on a slow connection. */
export const BareScreenPlaceholder = () => <ScreenPlaceholder hasHeader={false} />;

/** Like `BareScreenPlaceholder`, below a header that is already there. */
export const TitledScreenPlaceholder = () => <ScreenPlaceholder hasHeader />;

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  waiting: { marginTop: 40 },
}));
