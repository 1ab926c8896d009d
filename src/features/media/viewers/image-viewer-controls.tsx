import { useEffect, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { KeyboardStickyView } from 'react-native-keyboard-controller';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { MediaViewerActions } from '@/model/types/media';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { inertRef } from '@/ui/inert-ref';
import { ImageCaption, ImageReactions, PageCount } from './image-viewer-labels';
import { MediaViewerReactionBar } from './reaction-bar';
import { ThumbnailStrip } from './thumbnail-strip';
import type { ViewerExit } from './use-viewer-exit';
import { ViewerHeader, ViewerHeaderButton } from './viewer-header';

const FADE = { duration: 200 };
/** For a deleted image: the bar stays mounted, and with it the reply being written to another image. */
const NO_ACTIONS: MediaViewerActions = { canDelete: false };

interface ImageViewerControlsProps {
  attachments: MessageAttachment[];
  deletedIds: ReadonlySet<string>;
  /** Index of the current image. */
  index: number;
  actions: MediaViewerActions | null;
  /** Null until the image's file is on the device. */
  uri: string | null;
  isVisible: boolean;
  isKeyboardVisible: boolean;
  onSelect(index: number): void;
  onEdit(): void;
  onForward?(): void;
  onMenu(): void;
  exit: ViewerExit;
}

/** Controls over the images, which appear and disappear together. */
export function ImageViewerControls(props: ImageViewerControlsProps) {
  const { attachments, deletedIds, index, actions, uri, isKeyboardVisible, onSelect, exit } = props;
  const [isComposing, setComposing] = useState(false);
  const isVisible = props.isVisible || isComposing; // an active microphone must always be visible
  const isOneOfMany = attachments.length > 1;
  const hasBar = Boolean(actions?.onReply || actions?.onReact);
  const caption = actions?.onReact ? undefined : actions?.caption;
  const { width } = useWindowDimensions();
  const { bottom } = useSafeAreaInsets();
  const opacity = useSharedValue(1);
  useEffect(() => {
    opacity.set(withTiming(isVisible ? 1 : 0, FADE));
  }, [isVisible, opacity]);
  const fade = useAnimatedStyle(() => ({ opacity: opacity.get() }));
  return (
    <View
      style={StyleSheet.absoluteFill}
      pointerEvents={isVisible ? 'box-none' : 'none'}
      ref={inertRef(!isVisible)}
    >
      <Animated.View style={[StyleSheet.absoluteFill, fade]} pointerEvents="box-none">
        <ViewerHeader title={actions?.senderName} createdAt={actions?.createdAt} onBack={exit.leave}>
          {actions?.onSendEdited ? (
            <ViewerHeaderButton
              icon={(color) => <MaterialCommunityIcons name="brush-outline" size={22} color={color} />}
              label="Редактировать"
              onPress={props.onEdit}
              disabled={!uri}
            />
          ) : null}
          {props.onForward ? (
            <ViewerHeaderButton icon="corner-up-right" label="Переслать" onPress={props.onForward} />
          ) : null}
          <ViewerHeaderButton icon="more-vertical" label="Ещё" onPress={props.onMenu} />
        </ViewerHeader>
        {isOneOfMany ? <PageCount index={index} count={attachments.length} /> : null}
        <KeyboardStickyView style={styles.bottom} pointerEvents="box-none">
          <ImageReactions reactions={actions?.imageReactions} />
          {isOneOfMany || hasBar ? (
            <View style={[styles.band, { paddingBottom: hasBar || caption ? 0 : bottom }]}>
              {isOneOfMany && !isKeyboardVisible ? (
                <ThumbnailStrip
                  attachments={attachments}
                  deletedIds={deletedIds}
                  index={index}
                  width={width}
                  onSelect={onSelect}
                />
              ) : null}
              <MediaViewerReactionBar
                actions={actions ?? NO_ACTIONS}
                bottomInset={bottom}
                isKeyboardVisible={isKeyboardVisible}
                onClose={exit.close}
                onComposing={setComposing}
                onUnsentReplyChange={exit.setHasUnsentReply}
                thumbnailUri={uri ?? undefined}
              />
            </View>
          ) : null}
          {caption ? <ImageCaption text={caption} /> : null}
        </KeyboardStickyView>
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  bottom: { position: 'absolute', left: 0, right: 0, bottom: 0 },
  band: { paddingTop: 12, backgroundColor: 'rgba(0,0,0,0.6)', pointerEvents: 'box-none' },
});
