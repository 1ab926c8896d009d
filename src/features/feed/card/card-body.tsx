import { type ComponentProps, useState } from 'react';
import { Animated, PixelRatio, Platform, Pressable, StyleSheet, Text, View } from 'react-native';
import { type TextContext, TextPiece } from '@/features/chat/text/message-text';
import { getMessageTextProps, isMessageTextSelected } from '@/features/chat/text/selected-text';
import { useTextPieces } from '@/features/chat/text/use-progressive-render';
import type { MessageAttachment } from '@/model/contents/attachments';
import { graphemeStart } from '@/model/graphemes';
import type { MarkupDoc } from '@/model/markup';
import { sliceDoc } from '@/model/markup-render';
import { openUrl } from '@/platform/links';
import { toast } from '@/store/toast';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { handleHashtagPress } from '../screens/hashtags';
import { LINE_HEIGHT, layOutSideImages, SIDE_IMAGE_SIZE, type TextLine } from './lay-out-side-images';
import { MeasuredText } from './measured-text';
import { SideImages } from './side-images';
import { useExpandableText } from './use-expandable-text';

const CLOSED_LINES = 4;
/** Gap between the text and the images beside it. */
const PICTURES_GAP = 12;
const MOST_SHORT_LETTERS = 220;
/** Narrower than any letter. */
const LETTER_WIDTH = 3;
const USUAL_LETTER_WIDTH = 8;
/** More than fit beside the longest column of images. */
const MEASURED_LETTERS = 6000;

const mayBeLong = (text: string) =>
  text.length > MOST_SHORT_LETTERS || text.split('\n').length > CLOSED_LINES;

/** An estimate, until the text has been laid out. */
const fitsProbably = (text: string, width: number) =>
  text
    .split('\n')
    .reduce((lines, line) => lines + Math.ceil((line.length * USUAL_LETTER_WIDTH) / width), 0) <=
  CLOSED_LINES;

const beginning = (doc: MarkupDoc, length: number): MarkupDoc =>
  doc.text.length > length ? sliceDoc(doc, 0, graphemeStart(doc.text, length)) : doc;

/** Returns at least as much text as is visible while collapsed. */
function closedPart(doc: MarkupDoc, width: number): MarkupDoc {
  const firstLines = doc.text.split('\n', CLOSED_LINES).join('\n');
  return beginning(doc, Math.min(firstLines.length, Math.ceil((CLOSED_LINES * width) / LETTER_WIDTH)));
}

function call(number: string) {
  openUrl(`tel:${number}`).catch(() => toast('Не удалось начать звонок'));
}

export interface CardBodyProps {
  messageId: string;
  conversationId: string;
  doc: MarkupDoc;
  /** Shown beside the text. */
  pictures: MessageAttachment[];
  /** Width of the card's content. */
  width: number;
}

/** The text of an entry. A long text shows its first lines until the user expands it. */
export function CardBody({ messageId, conversationId, doc, pictures, width }: CardBodyProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const hasPictures = pictures.length > 0;
  const linesHeight = Math.ceil(CLOSED_LINES * LINE_HEIGHT * PixelRatio.getFontScale());
  const closed = closedPart(doc, width);
  const textWidth = hasPictures ? width - SIDE_IMAGE_SIZE - PICTURES_GAP : width;
  const [closedHeight, setClosedHeight] = useState<number | null>(null);
  const isWholeClosed =
    closed === doc &&
    (closedHeight === null
      ? fitsProbably(doc.text, textWidth)
      : closedHeight < linesHeight + LINE_HEIGHT / 2);
  const mayClose = mayBeLong(doc.text) && !isWholeClosed;
  const unfolding = useExpandableText(hasPictures ? Math.max(linesHeight, SIDE_IMAGE_SIZE) : linesHeight);
  const { isOpen, isWhole, toggle } = unfolding;
  const { lines, onLines } = useLines(doc, width);
  const beside = isWhole && hasPictures && lines ? layOutSideImages(lines, pictures.length) : null;
  const isReady = isWhole && (beside || !hasPictures);

  const context: TextContext = {
    conversationId,
    isOutsideChat: true,
    onHashtagPress: handleHashtagPress,
    onPhonePress: call,
  };
  const look = { style: { color: colors.text, fontSize: 15, lineHeight: LINE_HEIGHT }, context };
  return (
    <View {...getMessageTextProps({ key: messageId })}>
      <Pressable
        accessible={false}
        tabIndex={-1}
        style={!mayClose && styles.still}
        onPress={() => mayClose && !isMessageTextSelected() && toggle()}
      >
        <Animated.View style={[styles.room, mayClose && unfolding.heightStyle]}>
          <View style={styles.whole}>
            <View style={styles.row}>
              <View
                style={styles.text}
                onLayout={({ nativeEvent }) => isWhole || setClosedHeight(nativeEvent.layout.height)}
              >
                {isReady ? (
                  <LongText doc={beside ? above(doc, beside.end) : doc} {...look} />
                ) : (
                  <TextPiece doc={mayClose ? closed : doc} {...look} />
                )}
                {isWhole && !isReady ? (
                  <View style={styles.unseen} aria-hidden importantForAccessibility="no-hide-descendants">
                    <MeasuredText doc={beginning(doc, MEASURED_LETTERS)} onLines={onLines} {...look} />
                  </View>
                ) : null}
              </View>
              {hasPictures ? <SideImages pictures={pictures} opened={beside} isOpen={isOpen} /> : null}
            </View>
            {beside && beside.end < doc.text.length ? (
              <LongText doc={sliceDoc(doc, beside.end, doc.text.length)} {...look} />
            ) : null}
            {isReady ? (
              <View
                style={styles.ruler}
                onLayout={({ nativeEvent }) => unfolding.onFullHeight(nativeEvent.layout.height)}
              />
            ) : null}
          </View>
        </Animated.View>
      </Pressable>
      {mayClose ? (
        <Pressable
          {...hitArea(6)}
          style={pressFade(styles.toggle)}
          onPress={toggle}
          accessibilityRole="button"
          aria-expanded={isOpen}
        >
          <Text style={styles.toggleText}>{isOpen ? 'Свернуть' : 'Развернуть'}</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

/** Returns the text before a position, without a trailing line feed, which would add an empty line. */
const above = (doc: MarkupDoc, end: number) => sliceDoc(doc, 0, doc.text[end - 1] === '\n' ? end - 1 : end);

/** `lines` is null until the text has been measured beside the images at this width. */
function useLines(doc: MarkupDoc, width: number) {
  const [measured, setMeasured] = useState<{ doc: MarkupDoc; width: number; lines: TextLine[] }>();
  const isKnown = measured?.doc === doc && measured.width === width;
  return {
    lines: isKnown ? measured.lines : null,
    onLines: (lines: TextLine[]) => setMeasured({ doc, width, lines }),
  };
}

/** Renders text in pieces, because a hundred thousand characters at once would freeze the page. */
function LongText({ doc, ...look }: ComponentProps<typeof TextPiece>) {
  return useTextPieces(doc).map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text have no ids
    <TextPiece key={index} {...look} {...piece} />
  ));
}

const useStyles = makeStyles((colors) => ({
  // With `hidden`, browsers still scroll the content when a link in it gets the focus.
  room: { overflow: Platform.OS === 'web' ? ('clip' as 'hidden') : 'hidden' },
  still: { cursor: 'auto' },
  whole: { flexShrink: 0 },
  row: { flexDirection: 'row', alignItems: 'flex-start', gap: PICTURES_GAP },
  text: { flex: 1 },
  unseen: { position: 'absolute', top: 0, left: 0, right: 0, opacity: 0, pointerEvents: 'none' },
  ruler: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  toggle: { alignSelf: 'flex-start', marginTop: 6 },
  toggleText: { color: colors.accent, fontSize: 14, lineHeight: 18, fontWeight: '600' },
}));
