import { Platform } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { MessageAttachment } from '@/model/contents/attachments';
import { shareFile } from '@/platform/share-file';
import { toast } from '@/store/toast';
import { copyImageToClipboard, isCopyImageAvailable, saveFileToDeviceGallery } from '../gallery/save-file';
import { MediaViewerMenu } from './viewer-menu';

/** Distance from the safe area at the top. */
const MENU_TOP = 60;
const SAVED_MESSAGE = Platform.OS === 'web' ? 'Сохранено в загрузки' : 'Изображение сохранено в галерею';

export async function copyImage(uri: string) {
  toast((await copyImageToClipboard(uri)) ? 'Картинка скопирована' : 'Не удалось скопировать картинку');
}

export async function saveImage(uri: string, { name, mime }: MessageAttachment) {
  toast(
    (await saveFileToDeviceGallery(uri, { name, mime })) ? SAVED_MESSAGE : 'Не удалось сохранить изображение',
  );
}

interface ImageViewerMenuProps {
  attachment: MessageAttachment;
  /** Null until the image's file is on the device. */
  uri: string | null;
  at: { x: number; y: number } | null;
  onReply?(): void;
  canDelete?: boolean;
  onDelete?(): void;
  onClose(): void;
}

export function ImageViewerMenu({ attachment, uri, ...props }: ImageViewerMenuProps) {
  const { top } = useSafeAreaInsets();
  return (
    <MediaViewerMenu
      {...props}
      topOffset={top + MENU_TOP}
      canDownload={uri !== null}
      onCopy={isCopyImageAvailable() ? () => uri && void copyImage(uri) : undefined}
      onDownload={() => uri && void saveImage(uri, attachment)}
      onShare={() => uri && void shareFile(uri, attachment.name, attachment.mime)}
    />
  );
}
