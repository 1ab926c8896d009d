import { type RefObject, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { getAvatarColor } from '@/model/people';
import type { MiniAppSession } from '@/model/types/bots';
import { Avatar } from '@/ui/avatar';
import { useTheme } from '@/ui/theme/use-theme';
import type { SourcePage } from '../bridge/context';
import { buildLaunchUrl } from '../bridge/launch-url';
import { MiniAppWebView } from '../bridge/mini-app-web-view';
import type { MiniAppWebViewHandle } from '../bridge/mini-app-web-view-props';
import { getReadableTextColor } from './colors';

const ICON_SIZE = 96;

interface MiniAppPageProps {
  page: RefObject<MiniAppWebViewHandle | null>;
  session: MiniAppSession;
  /** The page has reported that it is ready. */
  isReady: boolean;
  isHidden: boolean;
  color: string;
  onEvent(eventType: string, eventData: unknown, sourcePage: SourcePage): void;
}

/** The bot's page, with a placeholder until it has something to show. */
export function MiniAppPage({ page, session, isReady, isHidden, color, onEvent }: MiniAppPageProps) {
  const [isLoaded, setLoaded] = useState(false);
  return (
    <View style={styles.fill}>
      <MiniAppWebView
        ref={page}
        uri={buildLaunchUrl(session)}
        botUserId={session.botUserId}
        botName={session.botName}
        backgroundColor={color}
        isHidden={isHidden}
        onEvent={onEvent}
        onLoadEnd={() => setLoaded(true)}
      />
      {isReady || isLoaded ? null : <Placeholder session={session} color={color} />}
    </View>
  );
}

function Placeholder({ session, color }: { session: MiniAppSession; color: string }) {
  const { colors, scheme } = useTheme();
  const { botUserId, botName, botAvatarUri, launchScreen } = session;
  const icon = launchScreen?.[scheme].icon;
  return (
    <View style={[styles.placeholder, { backgroundColor: color }]}>
      {icon ? (
        <Svg width={ICON_SIZE} height={ICON_SIZE} viewBox="0 0 512 512" opacity={0.9}>
          <Path d={icon} fill={getReadableTextColor(color)} />
        </Svg>
      ) : (
        <>
          <Avatar botBadge size={72} name={botName} color={getAvatarColor(botUserId)} uri={botAvatarUri} />
          <Text style={[styles.name, { color: getReadableTextColor(color) }]}>{botName}</Text>
          <ActivityIndicator color={colors.accent} />
        </>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  placeholder: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 14,
    pointerEvents: 'none',
  },
  name: { fontSize: 17, lineHeight: 22, fontWeight: '600' },
});
