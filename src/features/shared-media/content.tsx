import { type ComponentRef, useEffect, useRef } from 'react';
import { ActivityIndicator, type LayoutChangeEvent, Pressable, Text, View } from 'react-native';
import { useTimezone } from '@/core/clock';
import { AttachmentAudio } from '@/features/media/audio/attachment-audio';
import { AttachmentFile } from '@/features/media/file';
import { AttachmentVideoNote } from '@/features/media/video-note';
import { goToSharedMessage } from '@/features/navigation/shared-message';
import { isVideoNoteAttachment } from '@/model/contents/attachments';
import { formatDateTime } from '@/model/times';
import type { SharedMediaEntry, SharedMediaTab } from '@/model/types/groups';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { Button } from '@/ui/button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useWideLayout } from '@/ui/wide-layout';
import { getGrid } from './grid';
import { LinkRow } from './link-row';
import { MediaGrid } from './media-grid';
import { useMonthBadge } from './month-badge';
import { SelectableItem, selectOnLongPress } from './selectable-item';
import type { SharedMediaState } from './use-shared-media';

const EMPTY_TEXTS: Record<SharedMediaTab, string> = {
  media: 'Здесь будут фото и видео из этого чата',
  files: 'Здесь будут файлы из этого чата',
  links: 'Здесь будут ссылки из этого чата',
  music: 'Здесь будет музыка из этого чата',
  voice: 'Здесь будут голосовые и видеосообщения',
};

interface SharedMediaContentProps {
  state: SharedMediaState;
  tab: SharedMediaTab;
  width: number;
  senderName?(senderId: string | null): string | null | undefined;
}

/** One tab of a chat's shared media. Each tab needs its own key. */
export function SharedMediaContent({ state, tab, width, senderName }: SharedMediaContentProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const content = useRef<ComponentRef<typeof View>>(null);
  const timezone = useTimezone();
  const { removeMessages, loading, hasMore, loadMore } = state;
  useEffect(() => useSharedMediaSelection.setState({ removeMessages }), [removeMessages]);
  const entries = state.byTab[tab];
  const { columns } = getGrid(width);
  const rows = tab === 'media' ? entries.filter((_, index) => index % columns === 0) : entries;
  const { badge, trackRow } = useMonthBadge(content, rows);
  const hasFileRows = tab !== 'media' && tab !== 'links';

  const footer = loading ? (
    <ActivityIndicator style={styles.more} color={colors.accent} />
  ) : hasMore ? (
    <Button
      variant="link"
      label={entries.length > 0 ? 'Показать ещё' : 'Искать дальше в истории'}
      style={styles.more}
      onPress={() => loadMore(tab)}
    />
  ) : null;
  if (entries.length === 0) {
    return (
      <View style={styles.empty}>{footer ?? <Text style={styles.emptyText}>{EMPTY_TEXTS[tab]}</Text>}</View>
    );
  }
  return (
    <View key={timezone} ref={content} collapsable={false}>
      {tab === 'media' ? <MediaGrid items={entries} width={width} trackRow={trackRow} /> : null}
      {tab === 'links'
        ? entries.map((item) => (
            <SelectableItem
              key={item.key}
              item={item}
              checkStyle={styles.linkCheck}
              onLayout={trackRow(item)}
            >
              <LinkRow item={item} />
            </SelectableItem>
          ))
        : null}
      {hasFileRows
        ? entries.map((item, index) => (
            <FileRow
              key={item.key}
              item={item}
              previousItem={entries[index - 1]}
              asFile={tab === 'files'}
              width={width}
              senderName={senderName?.(item.senderId)}
              onLayout={trackRow(item)}
            />
          ))
        : null}
      {footer}
      {badge}
    </View>
  );
}

interface FileRowProps {
  item: SharedMediaEntry;
  previousItem?: SharedMediaEntry;
  /** A document; otherwise a song, a voice message or a video note. */
  asFile: boolean;
  width: number;
  senderName?: string | null;
  onLayout(event: LayoutChangeEvent): void;
}

/** A file below a heading with its sender and time. Files that a user sent in the same minute share one. */
function FileRow({ item, previousItem, asFile, width, senderName, onLayout }: FileRowProps) {
  const styles = useStyles();
  const isWide = useWideLayout();
  const time = formatDateTime(item.createdAt);
  const isGrouped =
    previousItem?.senderId === item.senderId && formatDateTime(previousItem.createdAt) === time;
  const attachment = item.attachment!;
  return (
    <SelectableItem
      item={item}
      style={[styles.file, isGrouped && styles.grouped]}
      checkStyle={styles.fileCheck}
      onLayout={onLayout}
    >
      {isGrouped ? null : (
        <Pressable accessibilityRole="link" onPress={() => goToSharedMessage(item, isWide)}>
          <Text style={styles.heading} numberOfLines={1}>
            {[senderName, time].filter(Boolean).join(' · ')}
          </Text>
        </Pressable>
      )}
      {asFile ? (
        <AttachmentFile attachment={attachment} own={false} onLongPress={() => selectOnLongPress(item)} />
      ) : isVideoNoteAttachment(attachment) ? (
        <AttachmentVideoNote
          attachment={attachment}
          expandedWidth={Math.max(160, width - 32)}
          onLongPress={() => selectOnLongPress(item)}
        />
      ) : (
        <View style={styles.audio}>
          <AttachmentAudio
            attachment={attachment}
            own={false}
            standalone
            senderName={senderName}
            onLongPress={() => selectOnLongPress(item)}
          />
        </View>
      )}
    </SelectableItem>
  );
}

const useStyles = makeStyles((colors) => ({
  empty: { minHeight: 160, alignItems: 'center', justifyContent: 'center', padding: 24 },
  emptyText: { color: colors.textSecondary, fontSize: 15, lineHeight: 21, textAlign: 'center' },
  more: { alignSelf: 'center', paddingHorizontal: 20, paddingVertical: 14 },
  linkCheck: { top: 38, left: 46, right: 'auto' },
  file: { paddingHorizontal: 16, paddingTop: 12, paddingBottom: 4 },
  grouped: { paddingTop: 0 },
  fileCheck: { top: 'auto', right: 'auto', left: 64, bottom: 12 },
  heading: { marginBottom: 6, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  audio: { overflow: 'hidden', padding: 10, borderRadius: 14, backgroundColor: colors.surfaceElevated },
}));
