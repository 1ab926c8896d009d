import { type ReactNode, useState } from 'react';
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  ScrollView,
  type StyleProp,
  View,
  type ViewStyle,
} from 'react-native';
import type { SharedMediaTab } from '@/model/types/groups';
import type { ConversationContext } from '@/model/types/timeline';
import { makeStyles } from '@/ui/theme/make-styles';
import { useWideLayout } from '@/ui/wide-layout';
import { SharedMediaContent } from './content';
import { SharedMediaContextMenu } from './selection-bar';
import { isNearScrollEnd, SharedMediaTabsBar } from './tabs-bar';
import { type SongOwner, usePageSongs } from './use-page-songs';
import { useSharedMedia } from './use-shared-media';

interface SharedMediaScrollProps<Id extends string> {
  /** Null if no chat exists yet. The header and the leading tabs are shown anyway. */
  context: ConversationContext | null;
  /** Content above the tabs. */
  header: ReactNode;
  songOwner?: SongOwner;
  senderName?(senderId: string | null): string | null | undefined;
  onScroll?(event: NativeSyntheticEvent<NativeScrollEvent>): void;
  /** Further tabs, before those of the shared media. The first one is open initially. */
  leadingTabs?: { id: Id; label: string; content: ReactNode }[];
  /** Called when the user scrolls near the end of a leading tab. */
  onLeadingTabEnd?(): void;
  contentStyle?: StyleProp<ViewStyle>;
}

/** Scrollable page with details of a chat, and below them everything that was shared in it. */
export function SharedMediaScroll<Id extends string = never>(props: SharedMediaScrollProps<Id>) {
  const {
    context,
    header,
    songOwner,
    senderName,
    onScroll,
    leadingTabs = [],
    onLeadingTabEnd,
    contentStyle,
  } = props;
  const styles = useStyles();
  const isWide = useWideLayout();
  const [tab, setTab] = useState<Id | SharedMediaTab>(leadingTabs[0]?.id ?? 'media');
  const [width, setWidth] = useState(0);
  const leadingTab = leadingTabs.find(({ id }) => id === tab);
  const mediaTab = leadingTab ? 'media' : (tab as SharedMediaTab);
  const state = useSharedMedia(context, mediaTab, !leadingTab);
  usePageSongs(state.byTab.music, songOwner);
  return (
    <>
      <ScrollView
        stickyHeaderIndices={context ? [1] : undefined}
        contentContainerStyle={contentStyle}
        keyboardShouldPersistTaps="handled"
        scrollEventThrottle={32}
        onScroll={(event) => {
          onScroll?.(event);
          if (!isNearScrollEnd(event)) return;
          if (leadingTab) onLeadingTabEnd?.();
          else if (state.hasMore && !state.hasFailed && !state.loading) state.loadMore(mediaTab);
        }}
      >
        <View>{header}</View>
        {context ? <SharedMediaTabsBar<Id> value={tab} onChange={setTab} leadingTabs={leadingTabs} /> : null}
        {context || leadingTab ? (
          <View style={styles.content} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
            {leadingTab ? leadingTab.content : null}
            {!leadingTab && width > 0 ? (
              <SharedMediaContent
                key={tab}
                state={state}
                tab={mediaTab}
                width={width}
                senderName={senderName}
              />
            ) : null}
          </View>
        ) : null}
      </ScrollView>
      <SharedMediaContextMenu wide={isWide} />
    </>
  );
}

const useStyles = makeStyles(() => ({
  content: { minHeight: 240 },
}));
