import { View } from 'react-native';
import type { StickerLink } from '@/model/contents/sticker';
import { StickerImage } from './sticker-image';
import { stickerBox } from './sticker-size';

/** A sticker sent as a message. */
export function StickerView({ sticker }: { sticker: StickerLink }) {
  return (
    <View style={stickerBox(sticker)}>
      <StickerImage
        uri={sticker.url}
        mime={sticker.mime}
        style={{ flex: 1 }}
        accessibilityLabel={['Стикер', sticker.emojis].filter(Boolean).join(' ')}
      />
    </View>
  );
}
