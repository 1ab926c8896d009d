import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { Keyboard, StyleSheet, useWindowDimensions, View, type ViewProps } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { MediaViewerActions } from '@/model/types/media';
import { useImageViewerStore } from '@/store/viewer-stores';
import { isOver } from '@/tools/is-over';
import { afterNextFrame } from '@/ui/after-next-frame';
import { useBackPress, useFocusTrap, useLayerFocus } from '@/ui/back-press';
import { Cover } from '@/ui/cover';
import { lazyComponent } from '@/ui/lazy-component';
import { useAllowLandscapeWhileMounted } from '@/ui/orientation';
import { type PointerPosition, rightClick } from '@/ui/pointer';
import { useIsKeyboardVisible } from '@/ui/use-is-keyboard-visible';
import { useAttachmentFile } from '../use-attachment-file';
import { ImagePage } from './image-page';
import { ImageViewerControls } from './image-viewer-controls';
import { copyImage, ImageViewerMenu } from './image-viewer-menu';
import { useCopyShortcut } from './use-copy-shortcut';
import { useViewerExit } from './use-viewer-exit';
import { useViewerGestures } from './viewer-gestures';

const ImageEditor = lazyComponent(() => import('../editor/image-editor').then((file) => file.ImageEditor));

/** The gestures also receive taps on the buttons of a page, up to this much later. */
const SAME_TAP_MS = 600;
/** The second click of a user who opens an image with a double click must not hide the controls. */
const OPENING_MS = 1000;

/** The app's only image viewer. Renders nothing until it is opened. */
export function ImageViewerModal() {
  const { attachments, initialIndex, actionsByAttachment, deletedIds, close } = useImageViewerStore();
  if (!attachments?.length) return null;
  return (
    <Cover>
      <ImageViewerContent
        key={attachments.map(({ attachmentId }) => attachmentId).join()}
        attachments={attachments}
        initialIndex={initialIndex}
        actionsByAttachment={actionsByAttachment}
        deletedIds={deletedIds}
        onClose={close}
      />
    </Cover>
  );
}

interface ImageViewerContentProps {
  /** At least one. Their order does not change while they are shown. */
  attachments: MessageAttachment[];
  initialIndex: number;
  actionsByAttachment: (MediaViewerActions | null)[];
  deletedIds: ReadonlySet<string>;
  onClose(): void;
}

function ImageViewerContent(props: ImageViewerContentProps) {
  const { attachments, initialIndex, actionsByAttachment, deletedIds, onClose } = props;
  const [index, setIndex] = useState(() => Math.min(attachments.length - 1, Math.max(0, initialIndex)));
  /** Selected in the strip, and shown as soon as it is rendered. */
  const [requestedIndex, setRequestedIndex] = useState<number | null>(null);
  const [areControlsShown, setControlsShown] = useState(true);
  /** The open menu, at the pointer or, without a position, below the header's button. */
  const [menu, setMenu] = useState<{ at: { x: number; y: number } | null } | null>(null);
  /** The image's actions as of when its editor was opened, because its message may be deleted meanwhile. */
  const [editedActions, setEditedActions] = useState<MediaViewerActions | null>(null);
  const window = useWindowDimensions();
  const isKeyboardVisible = useIsKeyboardVisible();
  const attachment = attachments[index]!;
  const actions = actionsByAttachment[index] ?? null;
  const file = useAttachmentFile(attachment);
  const uri = deletedIds.has(attachment.attachmentId) ? null : file.uri;
  const exit = useViewerExit(onClose);
  const { hasUnsentReply, leave, leaveThen } = exit;

  const layer = useRef<ComponentRef<typeof View>>(null);
  useAllowLandscapeWhileMounted();
  useLayerFocus(layer);
  useFocusTrap(layer, /* withArrows */ false);
  useCopyShortcut(layer, () => uri && void copyImage(uri));
  useBackPress(true, () => {
    if (isKeyboardVisible) return Keyboard.dismiss();
    leave();
  });

  const pages = useRef<ComponentRef<typeof View>>(null);
  const [openedAt] = useState(() => Date.now());
  const buttonPressedAt = useRef(0);
  /** As of when the tap started: in browsers, the tap itself hides the keyboard by removing the focus. */
  const wasKeyboardVisible = useRef(false);
  const { gesture, motion, showPage } = useViewerGestures({
    layer: pages,
    window,
    image: attachment,
    index,
    count: attachments.length,
    onPageChange(newIndex) {
      setIndex(newIndex);
      setRequestedIndex(null);
    },
    onTap() {
      const wasButtonTapped = !isOver(buttonPressedAt.current, SAME_TAP_MS);
      const isOpening = !isOver(openedAt, OPENING_MS);
      if (wasButtonTapped || isOpening) return;
      if (isKeyboardVisible || wasKeyboardVisible.current) Keyboard.dismiss();
      else setControlsShown(!areControlsShown);
    },
    onLeave() {
      if (hasUnsentReply) showPage(index); // brings back the image, which was dragged out of the window
      leave();
    },
  });
  const isFirstFrameRendered = useIsFirstFrameRendered();
  const renderedPages = isFirstFrameRendered
    ? getPagesToRender(index, requestedIndex, attachments.length)
    : [index];

  const openMenuAt = ({ pageX: x, pageY: y }: PointerPosition) => setMenu({ at: { x, y } });
  return (
    <View ref={layer} style={styles.layer} role="dialog" aria-label="Просмотр фото" aria-modal tabIndex={-1}>
      <GestureDetector gesture={gesture}>
        <View
          ref={pages}
          style={styles.pages}
          onPointerDown={() => {
            wasKeyboardVisible.current = isKeyboardVisible;
          }}
          {...(rightClick(openMenuAt) as ViewProps)}
        >
          {renderedPages.map((page) => (
            <ImagePage
              key={page}
              attachment={attachments[page]!}
              isDeleted={deletedIds.has(attachments[page]!.attachmentId)}
              index={page}
              isCurrent={page === index}
              isRequested={page === index || page === requestedIndex}
              motion={motion}
              onReady={() => page === requestedIndex && showPage(page)}
              onPress={() => {
                buttonPressedAt.current = Date.now();
              }}
            />
          ))}
        </View>
      </GestureDetector>
      {isFirstFrameRendered ? (
        <ImageViewerControls
          attachments={attachments}
          deletedIds={deletedIds}
          index={index}
          actions={actions}
          uri={uri}
          isVisible={areControlsShown}
          isKeyboardVisible={isKeyboardVisible}
          onSelect={(newIndex) => {
            // The current image keeps its zoom.
            if (newIndex === index) setRequestedIndex(null);
            else if (renderedPages.includes(newIndex)) showPage(newIndex);
            else setRequestedIndex(newIndex);
          }}
          onEdit={() => setEditedActions(actions)}
          onForward={leaveThen(actions?.onForward)}
          onMenu={() => setMenu({ at: null })}
          exit={exit}
        />
      ) : null}
      {menu ? (
        <ImageViewerMenu
          attachment={attachment}
          uri={uri}
          at={menu.at}
          onReply={leaveThen(actions?.onReply)}
          canDelete={actions?.canDelete}
          onDelete={leaveThen(actions?.onDelete)}
          onClose={() => setMenu(null)}
        />
      ) : null}
      {editedActions && file.uri ? (
        <ImageEditor
          sourceUri={file.uri}
          onClose={() => setEditedActions(null)}
          onSend={(image, caption) => {
            if (hasUnsentReply) setEditedActions(null);
            else onClose();
            editedActions.onSendEdited?.(image, caption);
          }}
        />
      ) : null}
    </View>
  );
}

/** Lets the image render before anything else. */
function useIsFirstFrameRendered(): boolean {
  const [isRendered, setRendered] = useState(false);
  useEffect(() => afterNextFrame(() => setRendered(true)), []);
  return isRendered;
}

/** Returns the current image and those that may come next. */
function getPagesToRender(index: number, requestedIndex: number | null, count: number): number[] {
  const nearbyPages = [index - 1, index, index + 1].filter((page) => page >= 0 && page < count);
  return requestedIndex === null || nearbyPages.includes(requestedIndex)
    ? nearbyPages
    : [...nearbyPages, requestedIndex];
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, zIndex: 1300, overflow: 'hidden', backgroundColor: '#000000' },
  pages: { ...StyleSheet.absoluteFill, zIndex: 0 },
});
