import type { AutoDownloadKind, AutoDownloadMode } from '@/messaging/attachments/storage-settings';
import type { StorageCategory } from '@/messaging/storage-usage';

export const CATEGORY_STYLES: Record<StorageCategory, { label: string; color: string }> = {
  photo: { label: 'Фото', color: '#3C9FFE' },
  video: { label: 'Видео', color: '#8E6CEF' },
  file: { label: 'Файлы', color: '#4CAF50' },
  audio: { label: 'Голосовые и музыка', color: '#8BC34A' },
  gif: { label: 'GIF', color: '#26C6DA' },
  avatars: { label: 'Аватарки и превью', color: '#F5A623' },
  miniapps: { label: 'Мини-приложения', color: '#E91E8C' },
  other: { label: 'Другое', color: '#EF6C6C' },
};

export const KIND_LABELS: Record<AutoDownloadKind, string> = {
  photo: 'Фото',
  video: 'Видео',
  gif: 'GIF',
  videoNote: 'Видеосообщения',
};

export const MODE_LABELS: Record<AutoDownloadMode, string> = {
  always: 'Всегда',
  wifi: 'Только по Wi-Fi',
  never: 'Никогда',
};
