import Feather from '@expo/vector-icons/Feather';
import { useEffect, useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { serverNow } from '@/core/clock';
import { AccountChangedError } from '@/core/current-account';
import { GroupUploadOverlay } from '@/features/media/group-upload-overlay';
import { PendingAttachmentPreview } from '@/features/media/pending-preview';
import { attachmentPreviewText } from '@/model/contents/attachments';
import { stripMarkup } from '@/model/markup';
import { failureMessage } from '@/store/failure-message';
import { type PendingPost, useFeedStore } from '@/store/feed-store';
import { useSpacesStore } from '@/store/spaces-store';
import { toast } from '@/store/toast';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getAudienceLabel } from '../card/card-byline';
import { useCardFrame } from '../card/card-frame';

const TILE_SIZE = 72;
const MAX_LINES = 4;
/** How long a post is being sent before it can be retried or discarded. Most posts are sent by then. */
const STUCK_AFTER_MS = 3000;

const retry = (post: PendingPost) => void useFeedStore.getState().retryPost(post);
async function discard(post: PendingPost) {
  try {
    await useFeedStore.getState().discardPost(post);
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    toast(failureMessage(error, 'Не удалось удалить'));
  }
}

/** The user's unsent posts, above the newest entries, with buttons to retry or discard them. */
export function PendingPosts() {
  const posts = useFeedStore((state) => state.pendingPosts);
  return posts.map((post) => <PendingPostCard key={post.localPendingId} post={post} />);
}

function PendingPostCard({ post }: { post: PendingPost }) {
  const frame = useCardFrame();
  const styles = useStyles();
  const { renderText, poll } = post.row;
  const text = poll ? `📊 ${poll.question}` : stripMarkup(renderText ?? '');
  const isFailed = post.row.sendStatus === 'failed';
  const isStuck = useIsStuck(post);
  return (
    <View style={frame.card}>
      <StatusLine post={post} isFailed={isFailed} isStuck={isStuck} />
      {text ? (
        <Text style={styles.text} numberOfLines={MAX_LINES}>
          {text}
        </Text>
      ) : null}
      <PendingFiles post={post} />
      {isStuck || isFailed ? (
        <View style={styles.buttons}>
          <TextButton label="Удалить" color="danger" onPress={() => discard(post)} />
          <TextButton label="Повторить" color="accent" onPress={() => retry(post)} />
        </View>
      ) : null}
    </View>
  );
}

function useIsStuck({ row }: PendingPost): boolean {
  const [isOverdue, setOverdue] = useState(false);
  useEffect(() => {
    const remainingMs = Date.parse(row.createdAt) + STUCK_AFTER_MS - serverNow();
    // The post's timestamp may come from a device whose clock was ahead.
    const timer = setTimeout(() => setOverdue(true), Math.min(remainingMs, STUCK_AFTER_MS));
    return () => clearTimeout(timer);
  }, [row.createdAt]);
  return isOverdue && row.sendStatus !== 'delivered';
}

function StatusLine({ post, isFailed, isStuck }: { post: PendingPost; isFailed: boolean; isStuck: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const spaceNames = useSpacesStore((state) => state.spaceNames);
  const color = isFailed ? colors.danger : colors.textSecondary;
  let status = isStuck ? 'Ждёт отправки' : 'Отправляется…';
  if (isFailed) status = 'Не отправлено';
  return (
    <View style={styles.status}>
      <Feather name={isFailed ? 'alert-circle' : 'clock'} size={15} color={color} />
      <Text style={[styles.statusText, { color }]} numberOfLines={1}>
        {`${status} · ${getAudienceLabel(post.audience, spaceNames)}`}
      </Text>
    </View>
  );
}

function PendingFiles({ post }: { post: PendingPost }) {
  const styles = useStyles();
  const { pendingAttachments: files, attachmentTransferIds: transferIds } = post.row;
  if (files.length === 0) return null;
  if (!files.every(({ kind }) => kind === 'image')) {
    return <Text style={styles.text}>{attachmentPreviewText(null, files)}</Text>;
  }
  return (
    <View style={styles.images}>
      {files.map((file, index) => (
        <View key={transferIds[index]} style={styles.image}>
          <PendingAttachmentPreview
            attachment={file}
            transferId={transferIds[index] ?? null}
            tileWidth={TILE_SIZE}
            tileHeight={TILE_SIZE}
            hideProgress
            onRetry={() => retry(post)}
          />
        </View>
      ))}
      <GroupUploadOverlay transferIds={transferIds} />
    </View>
  );
}

interface TextButtonProps {
  label: string;
  color: 'danger' | 'accent';
  onPress(): void;
}

function TextButton({ label, color, onPress }: TextButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable accessibilityRole="button" style={pressFade(styles.button)} onPress={onPress}>
      <Text style={[styles.buttonText, { color: colors[color] }]}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  status: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  statusText: { flexShrink: 1, fontSize: 13, lineHeight: 17 },
  text: { color: colors.text, fontSize: 15, lineHeight: 21 },
  images: { flexDirection: 'row', flexWrap: 'wrap', alignSelf: 'flex-start', gap: 8 },
  image: { overflow: 'hidden', borderRadius: 12 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 20 },
  button: { paddingVertical: 4 },
  buttonText: { fontSize: 14, lineHeight: 18, fontWeight: '600' },
}));
