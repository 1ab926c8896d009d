import Ionicons from '@expo/vector-icons/Ionicons';
import type { ReactNode } from 'react';
import { Text, type TextStyle, View } from 'react-native';
import type { MarkupDoc } from '@/model/markup';
import { parseMarkup } from '@/model/markup';
import {
  hasCodeBlock,
  type MarkupSegment,
  segmentMarkup,
  splitCodeBlocks,
  splitQuoteBlocks,
} from '@/model/markup-render';
import { CHECK_DONE, checklistBoxes } from '@/model/rich-text-lists';
import { setClipboard } from '@/platform/clipboard';
import { openUrl } from '@/platform/links';
import { useMediaToastStore } from '@/store/media-toast-store';
import { hapticTap } from '@/ui/haptics';
import { makeStyles } from '@/ui/theme/make-styles';
import { isMessageTextSelected } from '../actions/selected-text';
import { CodeBlockView } from './code-block';
import { FitText } from './fit-text';
import { openMessageLink, openProfile } from './open-link';
import { getProfileLinkUsername, splitTextTokens, type TextToken } from './text-tokens';

/** What a text needs of the chat it stands in. */
export interface TextContext {
  conversationId: string;
  /** Links and boxes leave their presses to the message: messages are being picked. */
  isResting?: boolean;
  /** Whom a mention names here; null for nobody. */
  mentioned?(token: string): { id: string; name: string } | null;
  onPhonePress(number: string): void;
  onHashtagPress?(hashtag: string): void;
  /** The box's number among all boxes of the message. */
  onToggleCheck?(box: number): void;
}

interface MessageTextProps {
  /** Markup. */
  text: string;
  style: TextStyle & { color: string };
  context: TextContext;
}

/** The text of one message: styled, with links, lists to tick, quotes and code. */
export function MessageText({ text, style, context }: MessageTextProps) {
  const styles = useStyles();
  const doc = parseMarkup(text);
  if (!hasCodeBlock(doc) && !doc.spans.some((span) => span.type === 'quote')) {
    return (
      <FitText style={style}>
        <InlineText doc={doc} context={context} firstBox={0} />
      </FitText>
    );
  }
  let boxes = 0;
  const countBoxes = (part: string) => {
    const before = boxes;
    boxes += checklistBoxes(part).length;
    return before;
  };
  return (
    <View style={styles.blocks}>
      {splitQuoteBlocks(doc).map((block, index) => {
        if (block.quote) {
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: blocks of one text have no names
            <View key={index} style={styles.quote}>
              <FitText style={style}>
                <InlineText doc={block.doc} context={context} firstBox={countBoxes(block.doc.text)} />
              </FitText>
            </View>
          );
        }
        return splitCodeBlocks(block.doc).map((piece, part) => {
          if (piece.kind === 'code') {
            countBoxes(piece.block.code); // boxes in code are not drawn, but they count
            return (
              <CodeBlockView
                // biome-ignore lint/suspicious/noArrayIndexKey: nor have the pieces of a block
                key={part}
                block={piece.block}
                color={style.color}
                isResting={context.isResting}
              />
            );
          }
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: nor have the pieces of a block
            <FitText key={part} style={style}>
              <InlineText doc={piece.doc} context={context} firstBox={countBoxes(piece.doc.text)} />
            </FitText>
          );
        });
      })}
    </View>
  );
}

interface InlineTextProps {
  doc: MarkupDoc;
  context: TextContext;
  /** Boxes of the message that stand before this piece. */
  firstBox: number;
}

function InlineText({ doc, context, firstBox }: InlineTextProps) {
  const styles = useStyles();
  const boxes = checklistBoxes(doc.text);
  const segments = segmentMarkup(doc);
  if (boxes.length === 0)
    return <Segments segments={segments} from={0} to={doc.text.length} context={context} />;

  const pieces: ReactNode[] = [];
  let end = 0;
  boxes.forEach((box, index) => {
    pieces.push(<Segments key={`text${box}`} segments={segments} from={end} to={box} context={context} />);
    const lineFeed = doc.text.indexOf('\n', box);
    end = lineFeed < 0 ? doc.text.length : lineFeed;
    const done = doc.text[box] === CHECK_DONE;
    const toggle =
      !context.isResting && context.onToggleCheck && (() => context.onToggleCheck?.(firstBox + index));
    pieces.push(
      <Text
        key={`box${box}`}
        style={styles.checkLine}
        onPress={toggle || undefined}
        accessibilityRole={toggle ? 'checkbox' : undefined}
        aria-checked={toggle ? done : undefined}
      >
        <Ionicons
          name={done ? 'checkbox' : 'square-outline'}
          size={23}
          style={done ? styles.done : styles.open}
        />
        <Segments segments={segments} from={box + 1} to={end} context={context} />
      </Text>,
    );
  });
  pieces.push(<Segments key="rest" segments={segments} from={end} to={doc.text.length} context={context} />);
  return pieces;
}

interface SegmentsProps {
  segments: MarkupSegment[];
  from: number;
  to: number;
  context: TextContext;
}

/** The styled runs that lie between two places of a document. */
function Segments({ segments, from, to, context }: SegmentsProps) {
  return segments.map((segment) => {
    const start = Math.max(from, segment.start);
    const text = segment.text.slice(start - segment.start, Math.min(to, segment.end) - segment.start);
    return start < Math.min(to, segment.end) ? (
      <Run key={segment.start} segment={segment} text={text} context={context} />
    ) : null;
  });
}

function Run({ segment, text, context }: { segment: MarkupSegment; text: string; context: TextContext }) {
  const styles = useStyles();
  const { styles: names, url } = segment;
  const style = [
    names.has('bold') && styles.bold,
    names.has('italic') && styles.italic,
    names.has('underline') && (names.has('strike') ? styles.underlineStrike : styles.underline),
    names.has('strike') && !names.has('underline') && styles.strike,
    names.has('mono') && styles.mono,
  ];
  if (url) {
    return (
      <Tappable
        isResting={context.isResting}
        style={[styles.link, ...style]}
        role="link"
        onPress={() => openMessageLink(url, context.conversationId)}
      >
        {text}
      </Tappable>
    );
  }
  if (names.has('mono')) {
    return (
      <Tappable isResting={context.isResting} style={style} onPress={() => void copy(text)}>
        {text}
      </Tappable>
    );
  }
  const tokens = splitTextTokens(text).map((token, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text have no names
    <Token key={index} token={token} context={context} />
  ));
  return names.size > 0 ? <Text style={style}>{tokens}</Text> : tokens;
}

function Token({ token, context }: { token: TextToken; context: TextContext }) {
  const styles = useStyles();
  switch (token.kind) {
    case 'text':
      return token.text;
    case 'email':
      return (
        <Tappable
          isResting={context.isResting}
          style={styles.link}
          role="link"
          // Not every device has a program for it.
          onPress={() => openUrl(`mailto:${token.text}`).catch(() => {})}
        >
          {token.text}
        </Tappable>
      );
    case 'phone':
      return (
        <Tappable
          isResting={context.isResting}
          style={styles.link}
          role="link"
          onPress={() => context.onPhonePress(token.number)}
        >
          {token.text}
        </Tappable>
      );
    case 'link': {
      const username = getProfileLinkUsername(token.url);
      return (
        <Tappable
          isResting={context.isResting}
          style={username ? styles.mention : styles.link}
          role="link"
          onPress={() => openMessageLink(token.url, context.conversationId)}
        >
          {username ? `@${username}` : token.text}
        </Tappable>
      );
    }
    case 'token':
      return (
        <Tappable
          isResting={context.isResting}
          style={styles.token}
          onPress={() => void copy(token.text, 'Токен скопирован', 'Не удалось скопировать токен')}
        >
          {token.text}
        </Tappable>
      );
    case 'mention': {
      const person = context.mentioned?.(token.name);
      if (!person) return token.text;
      return (
        <Tappable
          isResting={context.isResting}
          style={styles.mention}
          role="link"
          onPress={() => openProfile(person.id)}
        >
          {person.name}
        </Tappable>
      );
    }
    case 'hashtag': {
      const { onHashtagPress } = context;
      if (!onHashtagPress) return token.text;
      return (
        <Tappable
          isResting={context.isResting}
          style={styles.hashtag}
          role="link"
          onPress={() => onHashtagPress(token.text)}
        >
          {token.text}
        </Tappable>
      );
    }
  }
}

interface TappableProps {
  isResting?: boolean;
  style: React.ComponentProps<typeof Text>['style'];
  /** What copies itself has none: browsers keep a button in one piece, which breaks the sentence apart. */
  role?: 'link';
  onPress(): void;
  children: string;
}

function Tappable({ isResting, style, role, onPress, children }: TappableProps) {
  return (
    <Text
      style={style}
      accessibilityRole={role}
      suppressHighlighting
      onPress={isResting ? undefined : onPress}
    >
      {children}
    </Text>
  );
}

async function copy(text: string, done = 'Скопировано', failed?: string) {
  if (isMessageTextSelected()) return; // the mouse has picked a part of it
  const { show } = useMediaToastStore.getState();
  try {
    await setClipboard(text);
    hapticTap();
    show(done);
  } catch {
    if (failed) show(failed);
  }
}

const useStyles = makeStyles((colors) => ({
  blocks: { gap: 4 },
  quote: {
    paddingLeft: 9,
    paddingRight: 6,
    paddingVertical: 3,
    borderLeftWidth: 3,
    borderLeftColor: colors.bubbleLink,
    borderRadius: 4,
    backgroundColor: 'rgba(61, 155, 245, 0.12)',
  },
  bold: { fontWeight: '700' },
  italic: { fontStyle: 'italic' },
  underline: { textDecorationLine: 'underline' },
  strike: { textDecorationLine: 'line-through' },
  underlineStrike: { textDecorationLine: 'underline line-through' },
  mono: { fontFamily: 'monospace', backgroundColor: 'rgba(128, 128, 128, 0.18)' },
  link: { color: colors.bubbleLink, textDecorationLine: 'underline' },
  mention: { color: colors.bubbleLink, fontWeight: '700' },
  hashtag: { color: colors.bubbleLink },
  token: { color: colors.bubbleLink, fontFamily: 'monospace', textDecorationLine: 'underline' },
  checkLine: { color: colors.bubbleLink, lineHeight: 30 },
  open: { color: colors.bubbleLink, verticalAlign: 'middle' },
  done: { color: colors.online, verticalAlign: 'middle' },
}));
