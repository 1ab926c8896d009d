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
  /** Null for a chat without known messages. The screen's own content is shown anyway. */
  context: ConversationContext | null;
  /** Content above the tabs. */
  head: ReactNode;
  songOwner?: SongOwner;
  senderName?(senderId: string | null): string | null | undefined;
  onScroll?(event: NativeSyntheticEvent<NativeScrollEvent>): void;
  /** The screen's own tabs, before those of the shared media. The first one is open initially. */
  ownTabs?: { id: Id; label: string; content: ReactNode }[];
  /** Called when the end of such a tab is near. */
  onOwnTabEnd?(): void;
  contentStyle?: StyleProp<ViewStyle>;
}

/** Page about a chat: its details, and below them everything that was shared in it. */
export function SharedMediaScroll<Id extends string = never>(props: SharedMediaScrollProps<Id>) {
  const { context, head, songOwner, senderName, onScroll, ownTabs = [], onOwnTabEnd, contentStyle } = props;
  const styles = useStyles();
  const wide = useWideLayout();
  const [tab, setTab] = useState<Id | SharedMediaTab>(ownTabs[0]?.id ?? 'media');
  const [width, setWidth] = useState(0);
  const ownTab = ownTabs.find(({ id }) => id === tab);
  const mediaTab = ownTab ? 'media' : (tab as SharedMediaTab);
  const state = useSharedMedia(context, mediaTab, !ownTab);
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
          if (ownTab) onOwnTabEnd?.();
          else if (state.hasMore && !state.hasFailed && !state.loading) state.loadMore(mediaTab);
        }}
      >
        <View>{head}</View>
        {context ? <SharedMediaTabsBar<Id> value={tab} onChange={setTab} leadingTabs={ownTabs} /> : null}
        {context || ownTab ? (
          <View style={styles.content} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
            {ownTab ? ownTab.content : null}
            {!ownTab && width > 0 ? (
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
      <SharedMediaContextMenu wide={wide} />
    </>
  );
}

const useStyles = makeStyles(() => ({
  content: { minHeight: 240 },
}));
