import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BackButton, useGoBack } from './back-button';
import type { Icon } from './glyph';
import { IconButton } from './icon-button';
import { makeStyles } from './theme/make-styles';
import { CHAT_CHROME_HEADER_HEIGHT, useIsEmbeddedPage, useWidePaneStore } from './wide-layout';

export interface PhoneScreenHeaderProps {
  title: string;
  /** Replaces the back button. */
  left?: ReactNode;
  /** At the right end: menu, search, confirm. */
  right?: ReactNode;
  /** Called instead of leaving the page. */
  onBack?: () => void;
}

/** The header of a pushed page. In the right pane of a wide window, its back button clears the pane. */
export function PhoneScreenHeader({ title, left, right, onBack }: PhoneScreenHeaderProps) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const goBack = useGoBack();
  const isEmbedded = useIsEmbeddedPage();
  const closePage = useWidePaneStore((state) => state.closePage);
  return (
    <View style={[styles.page, { height: top + CHAT_CHROME_HEADER_HEIGHT, paddingTop: top }]}>
      {left ?? <BackButton hitSlop={12} onPress={onBack ?? (isEmbedded ? closePage : goBack)} />}
      <Text style={styles.pageTitle} numberOfLines={1} accessibilityRole="header">
        {title}
      </Text>
      <View style={styles.right}>{right}</View>
    </View>
  );
}

interface HeaderButtonProps {
  icon: Icon;
  label: string;
  onPress(): void;
}

/** For the right end of a header. */
export function HeaderButton({ icon, label, onPress }: HeaderButtonProps) {
  return <IconButton icon={icon} size={21} hitSlop={10} onPress={onPress} label={label} />;
}

export interface TabScreenHeaderProps {
  title: string;
  right?: ReactNode;
}

/** The header of a tab: a large title on the background colour of the screen. */
export function TabScreenHeader({ title, right }: TabScreenHeaderProps) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.tab, { height: top + CHAT_CHROME_HEADER_HEIGHT, paddingTop: top }]}>
      <Text style={styles.tabTitle} accessibilityRole="header">
        {title}
      </Text>
      {right ? <View style={styles.right}>{right}</View> : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  page: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    paddingHorizontal: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  pageTitle: { flex: 1, minWidth: 0, color: colors.text, fontSize: 17, lineHeight: 22, fontWeight: '600' },
  right: { flexDirection: 'row', alignItems: 'center', gap: 12, minWidth: 32, minHeight: 32 },
  tab: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 16,
    backgroundColor: colors.background,
  },
  tabTitle: { color: colors.text, fontSize: 24, lineHeight: 30, fontWeight: '700' },
}));
