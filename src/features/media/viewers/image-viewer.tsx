import MaterialCommunityIcons from '@expo/vector-icons/MaterialCommunityIcons';
import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { Keyboard, StyleSheet, useWindowDimensions, View, type ViewProps } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import { KeyboardStickyView } from 'react-native-keyboard-controller';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { MediaViewerActions } from '@/model/types/media';
import { useImageViewerStore } from '@/store/viewer-stores';
import { useBackPress, useLayerFocus } from '@/ui/back-press';
import { fetchedLater } from '@/ui/fetched-later';
import { hapticTap } from '@/ui/haptics';
import { useKeyboardShown } from '@/ui/keyboard-shown';
import { useAllowLandscapeWhileMounted } from '@/ui/orientation';
import { outOfReach } from '@/ui/out-of-reach';
import { type PointerPlace, rightClick } from '@/ui/pointer';
import { isCopyImageAvailable } from '../gallery/save-file';
import { useAttachmentFile } from '../use-attachment-file';
import { useCopyKey } from './copy-key';
import { copyPicture, savePicture, sharePicture } from './picture-actions';
import { PictureNotes } from './picture-notes';
import { PicturePage } from './picture-page';
import { MediaViewerReactionBar } from './reaction-bar';
import { ThumbnailStrip } from './thumbnail-strip';
import { useViewerGestures } from './viewer-gestures';
import { ViewerHeader, ViewerHeaderButton } from './viewer-header';
import { MediaViewerMenu, VIEWER_MENU_WIDTH } from './viewer-menu';

const ImageEditor = fetchedLater(() => import('../editor/image-editor').then((file) => file.ImageEditor));

const CONTROLS_FADE = { duration: 200 };
/** The tap that asks for a picture again is heard by the gestures, too, within this time. */
const SAME_TAP_MS = 600;
/** Below the system's own area at the top. */
const MENU_TOP = 60;
const MENU_MARGIN = 8;
const MENU_HEIGHT = 252;

/** The app's one viewer of pictures: empty until somebody opens it. */
export function ImageViewerModal() {
  const { attachments, initialIndex, actionsByAttachment, close } = useImageViewerStore();
  if (!attachments?.length) return null;
  return (
    <ImageViewerContent
      key={attachments.map(({ attachmentId }) => attachmentId).join()}
      attachments={attachments}
      initialIndex={initialIndex}
      actionsByAttachment={actionsByAttachment}
      onClose={close}
    />
  );
}

interface ImageViewerContentProps {
  /** At least one; their places do not change while they are shown. */
  attachments: MessageAttachment[];
  initialIndex: number;
  actionsByAttachment: (MediaViewerActions | null)[];
  onClose(): void;
}

function ImageViewerContent(props: ImageViewerContentProps) {
  const { attachments, initialIndex, actionsByAttachment, onClose } = props;
  const count = attachments.length;
  const window = useWindowDimensions();
  const { bottom } = useSafeAreaInsets();
  const [index, setIndex] = useState(() => Math.min(count - 1, Math.max(0, initialIndex)));
  /** Chosen in the strip, and shown as soon as it is drawn. */
  const [wanted, setWanted] = useState<number | null>(null);
  const [isEditing, setEditing] = useState(false);
  const [menuAt, setMenuAt] = useState<{ x: number; y: number } | 'button' | null>(null);
  const isKeyboardVisible = useKeyboardShown();
  const controls = useControls();
  const attachment = attachments[index]!;
  const actions = actionsByAttachment[index] ?? null;
  const { uri } = useAttachmentFile(attachment);

  const layer = useRef<ComponentRef<typeof View>>(null);
  const pages = useRef<ComponentRef<typeof View>>(null);
  useAllowLandscapeWhileMounted();
  useLayerFocus(layer);
  useCopyKey(layer, () => uri && void copyPicture(uri));
  useBackPress(true, () => {
    hapticTap();
    onClose();
  });

  const retriedAt = useRef(0);
  const { gesture, motion, showPage } = useViewerGestures({
    layer: pages,
    window,
    picture: attachment,
    index,
    count,
    onTurn(next) {
      setIndex(next);
      setWanted(null);
    },
    onTap() {
      if (Date.now() - retriedAt.current < SAME_TAP_MS) return;
      if (isKeyboardVisible) Keyboard.dismiss();
      else controls.toggle();
    },
    onLeave: onClose,
  });
  const drawn = [index - 1, index, index + 1].filter((page) => page >= 0 && page < count);
  if (wanted !== null && !drawn.includes(wanted)) drawn.push(wanted);

  const openMenu = ({ pageX, pageY }: PointerPlace) =>
    setMenuAt({
      x: Math.max(MENU_MARGIN, Math.min(pageX, window.width - VIEWER_MENU_WIDTH - MENU_MARGIN)),
      y: Math.max(MENU_MARGIN, Math.min(pageY, window.height - MENU_HEIGHT - MENU_MARGIN)),
    });
  const leaveFor = (act: (() => void) | undefined) =>
    act &&
    (() => {
      onClose();
      act();
    });
  return (
    <View ref={layer} style={styles.layer} role="dialog" aria-label="Просмотр фото" tabIndex={-1}>
      <GestureDetector gesture={gesture}>
        <View ref={pages} style={styles.pages} {...(rightClick(openMenu) as ViewProps)}>
          {drawn.map((page) => (
            <PicturePage
              key={page}
              attachment={attachments[page]!}
              index={page}
              isCurrent={page === index}
              isWanted={page === index || page === wanted}
              motion={motion}
              onReady={() => page === wanted && showPage(page)}
              onRetry={() => {
                retriedAt.current = Date.now();
              }}
            />
          ))}
        </View>
      </GestureDetector>
      <Animated.View
        style={[styles.controls, controls.style]}
        pointerEvents={controls.areShown ? 'box-none' : 'none'}
        ref={outOfReach(!controls.areShown)}
      >
        <ViewerHeader title={actions?.senderName} createdAt={actions?.createdAt} onBack={onClose}>
          {actions?.onSendEdited ? (
            <ViewerHeaderButton
              icon={(color) => <MaterialCommunityIcons name="brush-outline" size={22} color={color} />}
              label="Редактировать"
              onPress={() => setEditing(true)}
              disabled={!uri}
            />
          ) : null}
          {actions?.onForward ? (
            <ViewerHeaderButton
              icon="corner-up-right"
              label="Переслать"
              onPress={leaveFor(actions.onForward)!}
            />
          ) : null}
          <ViewerHeaderButton icon="more-vertical" label="Ещё" onPress={() => setMenuAt('button')} />
        </ViewerHeader>
        <PictureNotes actions={actions} index={index} count={count} />
        <KeyboardStickyView style={styles.bottom} pointerEvents="box-none">
          {count > 1 && !isKeyboardVisible ? (
            <ThumbnailStrip
              attachments={attachments}
              index={index}
              width={window.width}
              onSelect={(next) => (drawn.includes(next) ? showPage(next) : setWanted(next))}
            />
          ) : null}
          <MediaViewerReactionBar
            actions={actions}
            bottomInset={bottom}
            isKeyboardVisible={isKeyboardVisible}
            onClose={onClose}
            thumbnailUri={uri ?? undefined}
          />
        </KeyboardStickyView>
      </Animated.View>
      {menuAt ? (
        <PictureMenu
          attachment={attachment}
          uri={uri}
          at={menuAt === 'button' ? null : menuAt}
          onReply={leaveFor(actions?.onReply)}
          canDelete={actions?.canDelete}
          onDelete={leaveFor(actions?.onDelete)}
          onClose={() => setMenuAt(null)}
        />
      ) : null}
      {isEditing && uri ? (
        <ImageEditor
          sourceUri={uri}
          onClose={() => setEditing(false)}
          onSend={(picture, caption) => {
            onClose();
            actions?.onSendEdited?.(picture, caption);
          }}
        />
      ) : null}
    </View>
  );
}

interface PictureMenuProps {
  attachment: MessageAttachment;
  uri: string | null;
  at: { x: number; y: number } | null;
  onReply?(): void;
  canDelete?: boolean;
  onDelete?(): void;
  onClose(): void;
}

/** Each entry closes the menu first. */
function PictureMenu({ attachment, uri, at, onReply, canDelete, onDelete, onClose }: PictureMenuProps) {
  const { top } = useSafeAreaInsets();
  const then = (act: () => unknown) => () => {
    onClose();
    act();
  };
  return (
    <MediaViewerMenu
      topOffset={top + MENU_TOP}
      at={at}
      canDownload={uri !== null}
      onCopy={isCopyImageAvailable() ? then(() => uri && copyPicture(uri)) : undefined}
      onDownload={then(() => uri && savePicture(uri, attachment))}
      onShare={then(() => uri && sharePicture(uri, attachment))}
      onReply={onReply && then(onReply)}
      canDelete={canDelete}
      onDelete={onDelete && then(onDelete)}
      onClose={onClose}
    />
  );
}

/** Header and bottom bar come and go together. */
function useControls() {
  const [areShown, setShown] = useState(true);
  const opacity = useSharedValue(1);
  useEffect(() => {
    opacity.set(withTiming(areShown ? 1 : 0, CONTROLS_FADE));
  }, [areShown, opacity]);
  const style = useAnimatedStyle(() => ({ opacity: opacity.get() }));
  return { areShown, toggle: () => setShown(!areShown), style };
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, zIndex: 1300, overflow: 'hidden', backgroundColor: '#000000' },
  pages: { ...StyleSheet.absoluteFill, zIndex: 0 },
  controls: StyleSheet.absoluteFill,
  bottom: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    paddingTop: 12,
    backgroundColor: 'rgba(0,0,0,0.35)',
  },
});
