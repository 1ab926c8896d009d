import Feather from '@expo/vector-icons/Feather';
import { memo } from 'react';
import { Pressable, ScrollView, Text, View } from 'react-native';
import type { CodeBlock } from '@/model/markup-render';
import { setClipboard } from '@/platform/clipboard';
import { toast } from '@/store/toast';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { type HighlightKind, highlightCode } from './highlight-code';
import { useTextPieces } from './use-progressive-render';

const DARK: Record<HighlightKind, string | undefined> = {
  plain: undefined,
  punct: '#9aa4b2',
  string: '#a5d6a7',
  number: '#f9b97a',
  keyword: '#c792ea',
  comment: '#7f8a99',
  key: '#82aaff',
  heading: '#82aaff',
  emphasis: '#f78c6c',
  code: '#a5d6a7',
};
const LIGHT: typeof DARK = {
  plain: undefined,
  punct: '#5f6b7a',
  string: '#2e7d32',
  number: '#b45309',
  keyword: '#7b1fa2',
  comment: '#7a8494',
  key: '#1565c0',
  heading: '#1565c0',
  emphasis: '#c2410c',
  code: '#2e7d32',
};

interface CodeBlockViewProps {
  block: CodeBlock;
  color?: string;
  ignoresTaps?: boolean;
}

/** Rendering this many coloured tokens takes about as long as rendering one view. */
const TOKENS_PER_VIEW = 5;

/**
 * Returns offsets that `useTextPieces` counts as views, so that it splits code with many tokens more finely.
 */
function getHighlightOffsets({ code, language }: CodeBlock): number[] {
  let offset = 0;
  return highlightCode(code, language).flatMap(({ text }, index) => {
    const start = offset;
    offset += text.length;
    return index % TOKENS_PER_VIEW === 0 ? start : [];
  });
}

export function CodeBlockView({ block, color, ignoresTaps }: CodeBlockViewProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const labelColor = color ?? colors.textSecondary;
  const pieces = useTextPieces({ text: block.code, spans: [] }, getHighlightOffsets(block));
  const copy = async () => {
    try {
      await setClipboard(block.code);
      toast('Код скопирован');
    } catch {
      // Nothing was copied, and no message says otherwise.
    }
  };
  return (
    <View style={styles.box}>
      <View style={styles.header}>
        <Text style={[styles.label, { color: labelColor }]} numberOfLines={1}>
          {block.language ?? 'код'}
        </Text>
        <Pressable
          {...hitArea(10)}
          pointerEvents={ignoresTaps ? 'none' : 'auto'}
          style={styles.copy}
          accessibilityRole="button"
          accessibilityLabel="Скопировать код"
          onPress={copy}
        >
          <Feather name="copy" size={14} color={labelColor} />
          <Text style={[styles.label, { color: labelColor }]}>Копировать</Text>
        </Pressable>
      </View>
      <ScrollView horizontal showsHorizontalScrollIndicator={false}>
        <View>
          {pieces.map(({ doc, isPlain }, index) => (
            <Code
              // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text have no ids
              key={index}
              code={doc.text}
              language={isPlain ? null : block.language}
              color={color ?? colors.text}
            />
          ))}
        </View>
      </ScrollView>
    </View>
  );
}

const Code = memo(function Code({ code, language, color }: CodeBlock & { color: string }) {
  const styles = useStyles();
  const palette = useTheme().isDark ? DARK : LIGHT;
  return (
    <Text style={[styles.code, { color }]} selectable>
      {highlightCode(code, language).map(({ kind, text }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: tokens of one text have no ids
        <Text key={index} style={{ color: palette[kind] }}>
          {text}
        </Text>
      ))}
    </Text>
  );
});

const useStyles = makeStyles(() => ({
  box: { gap: 6, padding: 10, borderRadius: 8, backgroundColor: 'rgba(128, 128, 128, 0.16)' },
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 16 },
  label: { flexShrink: 1, fontSize: 12, fontWeight: '600', opacity: 0.8 },
  copy: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  code: { fontFamily: 'monospace', fontSize: 13, lineHeight: 19 },
}));
