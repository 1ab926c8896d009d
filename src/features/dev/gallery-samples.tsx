import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { AttachmentPickerSheet } from '@/features/media/gallery/attachment-sheet';
import { setDemoGallery } from '@/platform/gallery.web'; // phones use their own gallery
import { Button } from '@/ui/button';
import { lazyComponent } from '@/ui/lazy-component';
import { useTheme } from '@/ui/theme/use-theme';

const CameraCaptureScreen = lazyComponent(() =>
  import('@/features/media/camera/camera-screen').then((file) => file.CameraCaptureScreen),
);

const ASSET_COUNT = 200;

const createImageUri = (index: number) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300">
      <rect width="400" height="300" fill="hsl(${(index * 47) % 360} 45% 70%)"/>
      <path d="M0 300L${60 + ((index * 53) % 200)} ${90 + ((index * 31) % 80)}L400 300Z" fill="hsl(${(index * 47 + 30) % 360} 40% 40%)"/>
      <circle cx="${60 + ((index * 71) % 280)}" cy="60" r="28" fill="#FFF3C4"/>
    </svg>`,
  )}`;

const ASSETS = Array.from({ length: ASSET_COUNT }, (_, index) => {
  const isVideo = index % 7 === 3;
  return {
    id: `sample-${index}`,
    uri: createImageUri(index),
    name: `${isVideo ? 'video' : 'photo'} ${index + 1}`,
    isVideo,
    width: 400,
    height: 300,
    durationMs: isVideo ? index * 21_000 : null,
  };
});

/** Provides a gallery of generated images, since browsers have none. */
export function GallerySamples() {
  const { colors } = useTheme();
  const [open, setOpen] = useState<'sheet' | 'camera' | null>(null);
  const [lastAction, setLastAction] = useState('');
  useEffect(() => {
    setDemoGallery(ASSETS);
    return () => setDemoGallery([]);
  }, []);
  const showText = (text: string) => () => setLastAction(text);
  const close = () => setOpen(null);
  return (
    <>
      <Button label="Прикрепить" onPress={() => setOpen('sheet')} />
      <Button label="Снять" onPress={() => setOpen('camera')} />
      <Text style={{ color: colors.text }}>{lastAction}</Text>
      {open === 'sheet' ? (
        <AttachmentPickerSheet
          onSend={(items, caption) => {
            close();
            setLastAction([...items.map(({ name }) => name), caption].join(', '));
          }}
          onPickFile={showText('Файл')}
          onPickRecentFile={({ name }) => setLastAction(name)}
          onPickCamera={() => setOpen('camera')}
          onPickImageFallback={showText('Система')}
          extraTabs={[
            { icon: 'map-pin', label: 'Геопозиция', onPress: showText('Геопозиция') },
            { icon: 'bar-chart-2', label: 'Опрос', onPress: showText('Опрос') },
            { icon: 'user', label: 'Контакт', onPress: showText('Контакт') },
          ]}
          onClose={close}
        />
      ) : null}
      {open === 'camera' ? (
        <CameraCaptureScreen
          onCaptured={({ name }) => {
            close();
            setLastAction(name);
          }}
          onOpenGallery={() => setOpen('sheet')}
          onSwitchToVideoNote={showText('Видеозаметка')}
          onClose={close}
        />
      ) : null}
    </>
  );
}
