import { Keyboard } from 'react-native';
import { pickFile, pickImageOrVideo } from '@/features/media/picking/pick-files';
import { type StagedAttachment, stagePickedMedia } from '@/features/media/picking/staged-files';
import { systemCamera } from '@/platform/system-camera';
import { lazyComponent } from '@/ui/lazy-component';
import { isMouseDevice } from '@/ui/pointer';
import type { ChatView } from '../chat-view';
import { focusComposer } from '../focus-composer';
import { getAttachableTabs } from './attachables';
import { openSheet } from './open-sheet';
import { handleSendPickedAttachments, handleSendVideoNote, stageVideoNote } from './send-media';
import { stageFiles } from './staging';

const AttachmentPickerSheet = lazyComponent(() =>
  import('@/features/media/gallery/attachment-sheet').then((file) => file.AttachmentPickerSheet),
);
const CameraCaptureScreen = lazyComponent(() =>
  import('@/features/media/camera/camera-screen').then((file) => file.CameraCaptureScreen),
);
const VideoNoteRecorder = lazyComponent(() =>
  import('@/features/media/camera/video-note-recorder').then((file) => file.VideoNoteRecorder),
);

/** Preloads the sheet for the first tap on the paperclip. */
export const fetchAttachmentSheet = AttachmentPickerSheet.fetch;

/**
 * Opens the attachment sheet. Closing it returns the focus to the composer. On touch screens, that opens the
 * keyboard, so it only happens if the keyboard was open before.
 */
export function openAttachments(
  view: ChatView,
  { focusesOnClose = Keyboard.isVisible() || isMouseDevice() } = {},
) {
  const close = () => {
    view.store.setState({ sheet: null });
    if (focusesOnClose) focusComposer(view);
  };
  const stagePicked = async (pick: () => Promise<StagedAttachment[]>) => {
    view.store.setState({ errorLine: null });
    try {
      stageFiles(view, await pick());
    } catch {
      view.store.setState({ errorLine: 'Не удалось прикрепить' });
    }
    focusComposer(view);
  };
  Keyboard.dismiss();
  view.store.setState({
    sheet: (
      <AttachmentPickerSheet
        onSend={(media, caption) => {
          close();
          void handleSendPickedAttachments(view, media, caption);
        }}
        onPickFile={() => void stagePicked(pickFile)}
        onPickRecentFile={(file) => void stagePicked(async () => [file])}
        onPickCamera={() => void (systemCamera ? stagePicked(() => pickFromCamera(view)) : openCamera(view))}
        onPickImageFallback={() => void stagePicked(pickImageOrVideo)}
        extraTabs={getAttachableTabs(view)}
        onClose={close}
      />
    ),
  });
}

async function pickFromCamera(view: ChatView): Promise<StagedAttachment[]> {
  if (!(await systemCamera?.requestAccess())) {
    view.store.setState({ errorLine: 'Нет доступа к камере' });
    return [];
  }
  const photo = await systemCamera?.takePhoto();
  if (!photo) return [];
  const { mime, name, ...file } = photo;
  return [{ ...file, mime: mime || 'image/jpeg', name: name || `photo-${Date.now()}.jpg`, kind: 'image' }];
}

/** Captures photos and videos, which are then staged in the composer. */
export function openCamera(view: ChatView) {
  Keyboard.dismiss();
  openSheet(view, ({ close, closeAnd }) => (
    <CameraCaptureScreen
      onCaptured={closeAnd((_, media) => stageFiles(view, [stagePickedMedia(media)]))}
      onOpenGallery={() => openAttachments(view, { focusesOnClose: false })}
      onSwitchToVideoNote={() => openVideoNote(view)}
      onClose={close}
    />
  ));
}

export function openVideoNote(view: ChatView, { autoStart = false } = {}) {
  Keyboard.dismiss();
  openSheet(view, ({ close, closeAnd }) => (
    <VideoNoteRecorder
      autoStart={autoStart}
      onRecorded={closeAnd(handleSendVideoNote)}
      onInterrupted={closeAnd(stageVideoNote)}
      onCancel={close}
    />
  ));
}
