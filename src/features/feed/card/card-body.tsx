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

const COLLAPSED_LINES = 4;
/** Gap between the text and the images beside it. */
const IMAGES_GAP = 12;
const MAX_SHORT_TEXT_LENGTH = 220;
/** Narrower than any letter. */
const MIN_CHAR_WIDTH = 3;
const AVERAGE_CHAR_WIDTH = 8;
/** More than fit beside the longest column of images. */
const MAX_MEASURED_LENGTH = 6000;

const isPossiblyLong = (text: string) =>
  text.length > MAX_SHORT_TEXT_LENGTH || text.split('\n').length > COLLAPSED_LINES;

/** Estimates whether the text fits while collapsed, until it has been laid out. */
function probablyFits(text: string, width: number): boolean {
  let lineCount = 0;
  for (const paragraph of text.split('\n')) {
    lineCount += Math.ceil((paragraph.length * AVERAGE_CHAR_WIDTH) / width);
  }
  return lineCount <= COLLAPSED_LINES;
}

/** Returns the same object if the text is short enough. */
const truncateDoc = (doc: MarkupDoc, length: number): MarkupDoc =>
  doc.text.length > length ? sliceDoc(doc, 0, graphemeStart(doc.text, length)) : doc;

/** Returns at least as much text as is visible while collapsed. */
function getCollapsedDoc(doc: MarkupDoc, width: number): MarkupDoc {
  const firstLines = doc.text.split('\n', COLLAPSED_LINES).join('\n');
  return truncateDoc(doc, Math.min(firstLines.length, Math.ceil((COLLAPSED_LINES * width) / MIN_CHAR_WIDTH)));
}

function callNumber(number: string) {
  openUrl(`tel:${number}`).catch(() => toast('Не удалось начать звонок'));
}

export interface CardBodyProps {
  messageId: string;
  conversationId: string;
  doc: MarkupDoc;
  /** Shown beside the text. */
  images: MessageAttachment[];
  /** Width of the card's content. */
  width: number;
}

/** The text of an entry. A long text shows its first lines until the user expands it. */
export function CardBody({ messageId, conversationId, doc, images, width }: CardBodyProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const hasImages = images.length > 0;
  const linesHeight = Math.ceil(COLLAPSED_LINES * LINE_HEIGHT * PixelRatio.getFontScale());
  const collapsedDoc = getCollapsedDoc(doc, width);
  const isTruncated = collapsedDoc !== doc;
  const textWidth = hasImages ? width - SIDE_IMAGE_SIZE - IMAGES_GAP : width;
  const [collapsedHeight, setCollapsedHeight] = useState<number | null>(null);
  const fitsCollapsed = () =>
    collapsedHeight === null
      ? probablyFits(doc.text, textWidth)
      : collapsedHeight < linesHeight + LINE_HEIGHT / 2;
  const isCollapsible = isPossiblyLong(doc.text) && (isTruncated || !fitsCollapsed());
  const expansion = useExpandableText(hasImages ? Math.max(linesHeight, SIDE_IMAGE_SIZE) : linesHeight);
  const { isOpen, needsFullText, toggle } = expansion;
  const { lines, onLines } = useMeasuredLines(doc, width);
  const sideLayout = needsFullText && hasImages && lines ? layOutSideImages(lines, images.length) : null;
  // Beside images, the whole text can only be laid out once its lines have been measured.
  const isFullTextShown = needsFullText && (!hasImages || sideLayout !== null);

  const context: TextContext = {
    conversationId,
    isOutsideChat: true,
    onHashtagPress: handleHashtagPress,
    onPhonePress: callNumber,
  };
  const textProps = { style: { color: colors.text, fontSize: 15, lineHeight: LINE_HEIGHT }, context };
  return (
    <View {...getMessageTextProps({ key: messageId })}>
      <Pressable
        accessible={false}
        tabIndex={-1}
        style={!isCollapsible && styles.plainCursor}
        onPress={() => {
          if (isCollapsible && !isMessageTextSelected()) toggle();
        }}
      >
        <Animated.View style={[styles.clipped, isCollapsible && expansion.heightStyle]}>
          <View style={styles.content}>
            <View style={styles.row}>
              <View
                style={styles.text}
                onLayout={({ nativeEvent }) => {
                  if (!needsFullText) setCollapsedHeight(nativeEvent.layout.height);
                }}
              >
                {isFullTextShown ? (
                  <LongText
                    doc={sideLayout ? sliceDocBefore(doc, sideLayout.splitOffset) : doc}
                    {...textProps}
                  />
                ) : (
                  <TextPiece doc={isCollapsible ? collapsedDoc : doc} {...textProps} />
                )}
                {needsFullText && !isFullTextShown ? (
                  <View style={styles.invisible} aria-hidden importantForAccessibility="no-hide-descendants">
                    <MeasuredText
                      doc={truncateDoc(doc, MAX_MEASURED_LENGTH)}
                      onLines={onLines}
                      {...textProps}
                    />
                  </View>
                ) : null}
              </View>
              {hasImages ? <SideImages images={images} layout={sideLayout} isOpen={isOpen} /> : null}
            </View>
            {sideLayout && sideLayout.splitOffset < doc.text.length ? (
              <LongText doc={sliceDoc(doc, sideLayout.splitOffset, doc.text.length)} {...textProps} />
            ) : null}
            {isFullTextShown ? (
              <View
                style={styles.heightProbe}
                onLayout={({ nativeEvent }) => expansion.onFullHeight(nativeEvent.layout.height)}
              />
            ) : null}
          </View>
        </Animated.View>
      </Pressable>
      {isCollapsible ? (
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
const sliceDocBefore = (doc: MarkupDoc, end: number) =>
  sliceDoc(doc, 0, doc.text[end - 1] === '\n' ? end - 1 : end);

/** `lines` is null until the text has been measured beside the images at this width. */
function useMeasuredLines(doc: MarkupDoc, width: number) {
  const [measured, setMeasured] = useState<{ doc: MarkupDoc; width: number; lines: TextLine[] }>();
  const isCurrent = measured?.doc === doc && measured.width === width;
  return {
    lines: isCurrent ? measured.lines : null,
    onLines: (lines: TextLine[]) => setMeasured({ doc, width, lines }),
  };
}

/** Renders text in pieces, because a hundred thousand characters at once would freeze the page. */
function LongText({ doc, ...textProps }: ComponentProps<typeof TextPiece>) {
  return useTextPieces(doc).map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text have no ids
    <TextPiece key={index} {...textProps} {...piece} />
  ));
}

const useStyles = makeStyles((colors) => ({
  // With `hidden`, browsers still scroll the content when a link in it gets the focus.
  clipped: { overflow: Platform.OS === 'web' ? ('clip' as 'hidden') : 'hidden' },
  plainCursor: { cursor: 'auto' },
  content: { flexShrink: 0 },
  row: { flexDirection: 'row', alignItems: 'flex-start', gap: IMAGES_GAP },
  text: { flex: 1 },
  invisible: { position: 'absolute', top: 0, left: 0, right: 0, opacity: 0, pointerEvents: 'none' },
  heightProbe: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  toggle: { alignSelf: 'flex-start', marginTop: 6 },
  toggleText: { color: colors.accent, fontSize: 14, lineHeight: 18, fontWeight: '600' },
}));
