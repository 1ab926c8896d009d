import { useState } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';
import { KeyboardStickyView } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { ImageFile } from '@/model/types/media';
import { useAutoGrowInput } from '@/ui/auto-grow-input';
import { IconButton } from '@/ui/icon-button';
import { ImageView } from '@/ui/image-view';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface SendPreviewProps {
  image: ImageFile;
  onBack(): void;
  onSend(caption: string): void;
}

/** Preview of the finished image, with a field for its caption. */
export function SendPreview({ image, onBack, onSend }: SendPreviewProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { top, bottom } = useSafeAreaInsets();
  const [caption, setCaption] = useState('');
  const [isSent, setSent] = useState(false);
  const { ref, style, onContentSizeChange } = useAutoGrowInput(caption, 1, 5);
  const send = () => {
    setSent(true);
    onSend(caption.trim());
  };
  return (
    <View style={styles.page}>
      <ImageView uri={image.uri} isContained syncDecoding />
      <View style={[styles.strip, { paddingTop: top + 4 }]}>
        <IconButton
          icon="arrow-left"
          size={24}
          color="#FFFFFF"
          backgroundSize={44}
          onPress={onBack}
          label="Назад к редактору"
        />
      </View>
      <KeyboardStickyView style={styles.footer}>
        <View style={[styles.bar, { paddingBottom: bottom + 12 }]}>
          <View style={styles.field}>
            <TextInput
              ref={ref}
              style={[styles.caption, style]}
              value={caption}
              onChangeText={setCaption}
              onContentSizeChange={onContentSizeChange}
              placeholder="Добавить подпись..."
              placeholderTextColor="rgba(255,255,255,0.5)"
              accessibilityLabel="Добавить подпись"
              keyboardAppearance="dark"
              multiline
            />
          </View>
          <IconButton
            icon="send"
            color={colors.onAccent}
            backgroundSize={44}
            backgroundColor={colors.accent}
            onPress={isSent ? undefined : send}
            label="Отправить"
          />
        </View>
      </KeyboardStickyView>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  page: { ...StyleSheet.absoluteFill, backgroundColor: '#000000' },
  strip: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    paddingHorizontal: 8,
    paddingBottom: 4,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
  footer: { position: 'absolute', left: 0, right: 0, bottom: 0 },
  bar: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    justifyContent: 'center',
    gap: 10,
    paddingHorizontal: 12,
    paddingTop: 10,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
  field: {
    flex: 1,
    maxWidth: 700,
    minHeight: 44,
    justifyContent: 'center',
    borderRadius: 22,
    backgroundColor: 'rgba(255,255,255,0.14)',
  },
  caption: {
    paddingHorizontal: 14,
    paddingVertical: 5,
    color: '#FFFFFF',
    fontSize: 16,
    lineHeight: 22,
    outlineWidth: 0,
  },
}));
