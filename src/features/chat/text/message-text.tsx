import { Fragment, memo, type ReactNode } from 'react';
import { Text, type TextStyle, View } from 'react-native';
import type { MarkupDoc } from '@/model/markup';
import { type MarkupSegment, segmentMarkup } from '@/model/markup-render';
import { isPossibleUsername } from '@/model/mentions';
import { CHECK_DONE, checklistBoxes } from '@/model/rich-text-lists';
import { setClipboard } from '@/platform/clipboard';
import { openUrl } from '@/platform/links';
import { type PhoneMenuKind, usePhoneMenuStore } from '@/store/phone-menu-store';
import { toast } from '@/store/toast';
import { hapticLongPress } from '@/ui/haptics';
import { Ionicons } from '@/ui/icon-sets';
import type { PointerPosition } from '@/ui/pointer';
import { textLongPress } from '@/ui/text-long-press';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatState } from '../chat-view';
import { CodeBlockView } from './code-block';
import { FitText } from './fit-text';
import { openMessageLink, openProfile, openUsername } from './open-link';
import { isMessageTextSelected } from './selected-text';
import { splitTextBlocks, type TextBlock } from './text-blocks';
import { getProfileLinkUsername, splitTextTokens, type TextToken } from './text-tokens';
import { useProgressiveRender } from './use-progressive-render';

/** What a text needs to know about its chat. */
export interface TextContext {
  conversationId: string;
  /**
   * Outside a chat, people are unknown: mentions open whoever has that username, and the text is displayed as
   * written.
   */
  isOutsideChat?: boolean;
  /** In selection mode, links and checkboxes leave taps to the message. */
  ignoresTaps?: boolean;
  onPhonePress(number: string): void;
  onHashtagPress?(hashtag: string): void;
  /** Absent where no bot would receive it. */
  onCommandPress?(command: string): void;
  /** `box` is the index among all checkboxes of the message. */
  onToggleCheck?(box: number): void;
}

interface MessageTextProps {
  /** Markup. */
  text: string;
  style: TextStyle & { color: string };
  context: TextContext;
}

/** The text of a message, with formatting, links, checklists, quotes and code. */
export function MessageText({ text, style, context }: MessageTextProps) {
  const styles = useStyles();
  const frames = splitTextBlocks(text);
  const renderedCount = useProgressiveRender(frames.length);
  const options = { styles, context };
  const [firstBlock, secondBlock] = frames[0]!;
  const isSingleText =
    frames.length === 1 &&
    firstBlock &&
    !secondBlock &&
    !firstBlock.isQuote &&
    !('code' in firstBlock.content);
  if (isSingleText) return <Block block={firstBlock} style={style} options={options} />;
  return (
    <View>
      {frames.slice(0, renderedCount).map((blocks, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks of one text have no ids
        <Blocks key={index} blocks={blocks} style={style} options={options} />
      ))}
    </View>
  );
}

interface BlocksProps extends Pick<MessageTextProps, 'style'> {
  blocks: TextBlock[];
  options: RenderOptions;
}

/** Rendered blocks stay as they are while more are added below. */
const Blocks = memo(function Blocks({ blocks, style, options }: BlocksProps) {
  const { styles } = options;
  return (
    <View>
      {blocks.map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks of one text have no ids
        <View key={index} style={[block.hasGapAbove && styles.apart, block.isQuote && styles.quote]}>
          <Block block={block} style={style} options={options} />
        </View>
      ))}
    </View>
  );
});

function Block({
  block: { content, isPlain, firstBox },
  style,
  options,
}: Omit<BlocksProps, 'blocks'> & { block: TextBlock }) {
  if ('code' in content) {
    return <CodeBlockView block={content} color={style.color} ignoresTaps={options.context.ignoresTaps} />;
  }
  return <FitText style={style}>{isPlain ? content.text : renderLines(content, firstBox, options)}</FitText>;
}

interface TextPieceProps extends Pick<MessageTextProps, 'style' | 'context'> {
  doc: MarkupDoc;
  /** Rendered as plain text. */
  isPlain?: boolean;
}

/** A piece of text in lines of equal height: quotes and code are inline instead of separate blocks. */
export function TextPiece({ doc, isPlain, style, context }: TextPieceProps) {
  const bubbleStyles = useStyles();
  const pageStyles = usePageStyles();
  const styles = context.isOutsideChat ? { ...bubbleStyles, ...pageStyles } : bubbleStyles;
  return <FitText style={style}>{isPlain ? doc.text : renderLines(doc, 0, { styles, context })}</FitText>;
}

/**
 * Passed to all runs of a text: if each called `useStyles`, thousands would subscribe to the colour scheme.
 */
interface RenderOptions {
  styles: Record<keyof ReturnType<typeof useStyles>, TextStyle>;
  context: TextContext;
}

/** `firstBox` is the number of checkboxes in the message before this piece. */
function renderLines(doc: MarkupDoc, firstBox: number, options: RenderOptions): ReactNode {
  const { styles, context } = options;
  const boxSize = context.isOutsideChat ? 17 : 23; // a larger one would make its line taller than the others
  const boxOffsets = checklistBoxes(doc.text);
  const segments = segmentMarkup(doc, /* withQuotes */ true);
  if (boxOffsets.length === 0) return renderRuns(segments, 0, doc.text.length, options);

  const pieces: ReactNode[] = [];
  let end = 0;
  boxOffsets.forEach((boxOffset, index) => {
    pieces.push(...renderRuns(segments, end, boxOffset, options));
    const lineFeed = doc.text.indexOf('\n', boxOffset);
    end = lineFeed < 0 ? doc.text.length : lineFeed;
    const isChecked = doc.text[boxOffset] === CHECK_DONE;
    const canToggle = !context.ignoresTaps && context.onToggleCheck !== undefined;
    pieces.push(
      <Text
        key={`box${boxOffset}`}
        style={styles.checkLine}
        onPress={canToggle ? () => context.onToggleCheck?.(firstBox + index) : undefined}
        accessibilityRole={canToggle ? 'checkbox' : undefined}
        aria-checked={canToggle ? isChecked : undefined}
      >
        <Ionicons
          name={isChecked ? 'checkbox' : 'square-outline'}
          size={boxSize}
          style={isChecked ? styles.done : styles.open}
        />
        {renderRuns(segments, boxOffset + 1, end, options)}
      </Text>,
    );
  });
  return [...pieces, ...renderRuns(segments, end, doc.text.length, options)];
}

/** Renders the styled runs between two positions of a document. */
function renderRuns(
  segments: MarkupSegment[],
  from: number,
  to: number,
  options: RenderOptions,
): ReactNode[] {
  return segments.flatMap((segment) => {
    const start = Math.max(from, segment.start);
    const end = Math.min(to, segment.end);
    if (start >= end) return [];
    return renderRun(segment, segment.text.slice(start - segment.start, end - segment.start), start, options);
  });
}

function renderRun(segment: MarkupSegment, text: string, offset: number, options: RenderOptions): ReactNode {
  const { styles, context } = options;
  const { styles: styleNames, url, quote } = segment;
  const style = [
    quote && styles.quoted,
    styleNames.has('bold') && styles.bold,
    styleNames.has('italic') && styles.italic,
    styleNames.has('underline') && (styleNames.has('strike') ? styles.underlineStrike : styles.underline),
    styleNames.has('strike') && !styleNames.has('underline') && styles.strike,
    styleNames.has('mono') && styles.mono,
  ];
  if (url) {
    return (
      <Tappable
        key={offset}
        ignoresTaps={context.ignoresTaps}
        style={[styles.link, ...style]}
        role="link"
        onPress={() => openMessageLink(url, context.conversationId)}
        onLongPress={getProfileLinkUsername(url) ? undefined : openMenuFor('link', url, url)}
      >
        {text}
      </Tappable>
    );
  }
  if (styleNames.has('mono')) {
    return (
      <Tappable key={offset} ignoresTaps={context.ignoresTaps} style={style} onPress={() => void copy(text)}>
        {text}
      </Tappable>
    );
  }
  const tokens = splitTextTokens(text).map((token, index) =>
    token.kind === 'text' ? (
      token.text
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text have no ids
      <Token key={index} token={token} options={options} />
    ),
  );
  return styleNames.size > 0 || quote ? (
    <Text key={offset} style={style}>
      {tokens}
    </Text>
  ) : (
    <Fragment key={offset}>{tokens}</Fragment>
  );
}

function Token({ token, options }: { token: Exclude<TextToken, { kind: 'text' }>; options: RenderOptions }) {
  const { styles, context } = options;
  switch (token.kind) {
    case 'email':
      return (
        <Tappable
          ignoresTaps={context.ignoresTaps}
          style={styles.link}
          role="link"
          // Not every device has an email app.
          onPress={() => openUrl(`mailto:${token.text}`).catch(() => {})}
          onLongPress={openMenuFor('email', token.text)}
        >
          {token.text}
        </Tappable>
      );
    case 'phone':
      return (
        <Tappable
          ignoresTaps={context.ignoresTaps}
          style={styles.link}
          role="link"
          onPress={() => context.onPhonePress(token.number)}
          onLongPress={openMenuFor('phone', token.text)}
        >
          {token.text}
        </Tappable>
      );
    case 'link': {
      const username = getProfileLinkUsername(token.url);
      return (
        <Tappable
          ignoresTaps={context.ignoresTaps}
          style={username ? styles.mention : styles.link}
          role="link"
          onPress={() => openMessageLink(token.url, context.conversationId)}
          onLongPress={username ? undefined : openMenuFor('link', token.text, token.url)}
        >
          {username && !context.isOutsideChat ? `@${username}` : token.text}
        </Tappable>
      );
    }
    case 'command': {
      const { onCommandPress } = context;
      if (!onCommandPress) return token.text;
      return (
        <Tappable
          ignoresTaps={context.ignoresTaps}
          style={styles.link}
          role="link"
          onPress={() => onCommandPress(token.text)}
        >
          {token.text}
        </Tappable>
      );
    }
    case 'token':
      return (
        <Tappable
          ignoresTaps={context.ignoresTaps}
          style={styles.token}
          onPress={() => void copy(token.text, 'Токен скопирован', 'Не удалось скопировать токен')}
        >
          {token.text}
        </Tappable>
      );
    case 'mention':
      if (!context.isOutsideChat) return <Mention token={token} options={options} />;
      if (!isPossibleUsername(token.name)) return token.text;
      return (
        <Tappable
          ignoresTaps={context.ignoresTaps}
          style={styles.mention}
          role="link"
          onPress={() => openUsername(token.name)}
        >
          {token.text}
        </Tappable>
      );
    case 'hashtag': {
      const { onHashtagPress } = context;
      if (!onHashtagPress) return token.text;
      return (
        <Tappable
          ignoresTaps={context.ignoresTaps}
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

interface MentionProps {
  token: TextToken & { kind: 'mention' };
  options: RenderOptions;
}

/** Looks up the person itself, so that the text around it does not re-render as people load. */
function Mention({ token, options: { styles, context } }: MentionProps) {
  const id = useChatState(({ people }) => people.mentions[token.name]);
  const name = useChatState(({ people }) => (id ? people.names[id] : undefined));
  if (!id || !name) return token.text;
  return (
    <Tappable
      ignoresTaps={context.ignoresTaps}
      style={styles.mention}
      role="link"
      onPress={() => openProfile(id)}
    >
      {name}
    </Tappable>
  );
}

interface TappableProps {
  ignoresTaps?: boolean;
  style: React.ComponentProps<typeof Text>['style'];
  /** Unset for text that a tap copies: browsers never wrap a button, which would break up the sentence. */
  role?: 'link';
  onPress(): void;
  onLongPress?(position: PointerPosition): void;
  children: string;
}

function Tappable({ ignoresTaps, style, role, onPress, onLongPress, children }: TappableProps) {
  return (
    <Text
      style={style}
      accessibilityRole={role}
      suppressHighlighting
      onPress={ignoresTaps ? undefined : onPress}
      {...textLongPress(ignoresTaps ? undefined : onLongPress)}
    >
      {children}
    </Text>
  );
}

const openMenuFor =
  (kind: PhoneMenuKind, value: string, address?: string) =>
  ({ pageX, pageY }: PointerPosition) => {
    hapticLongPress();
    usePhoneMenuStore.getState().openFor(kind, value, pageX, pageY, address);
  };

async function copy(text: string, successText = 'Скопировано', errorText?: string) {
  if (isMessageTextSelected()) return; // the user has selected part of it with the mouse
  try {
    await setClipboard(text);
    toast(successText);
  } catch {
    if (errorText) toast(errorText);
  }
}

const useStyles = makeStyles((colors) => ({
  apart: { marginTop: 4 },
  quote: {
    paddingLeft: 9,
    paddingRight: 6,
    paddingVertical: 3,
    borderLeftWidth: 3,
    borderLeftColor: colors.bubbleLink,
    borderRadius: 4,
    backgroundColor: 'rgba(127, 208, 255, 0.12)',
  },
  quoted: { color: colors.textSecondary, backgroundColor: colors.fillSubtle },
  bold: { fontWeight: '700' },
  italic: { fontStyle: 'italic' },
  underline: { textDecorationLine: 'underline' },
  strike: { textDecorationLine: 'line-through' },
  underlineStrike: { textDecorationLine: 'underline line-through' },
  mono: { fontFamily: 'monospace', backgroundColor: 'rgba(128, 128, 128, 0.18)' },
  link: { color: colors.bubbleLink, textDecorationLine: 'underline' },
  mention: { color: colors.bubbleLink, fontWeight: '700' },
  hashtag: { color: colors.bubbleLink },
  token: {
    color: colors.bubbleLink,
    fontFamily: 'monospace',
    textDecorationLine: 'underline',
    backgroundColor: 'rgba(127, 208, 255, 0.16)',
  },
  checkLine: { color: colors.bubbleLink, lineHeight: 30 },
  open: { color: colors.bubbleLink, verticalAlign: 'middle' },
  done: { color: colors.online, verticalAlign: 'middle' },
}));

/** Replace some of the styles outside of bubbles. */
const usePageStyles = makeStyles((colors) => ({
  mono: { fontFamily: 'monospace', backgroundColor: colors.fillSubtle },
  link: { color: colors.accent },
  mention: { color: colors.accent },
  hashtag: { color: colors.accent },
  token: { color: colors.accent, fontFamily: 'monospace', backgroundColor: colors.fillSubtle },
  checkLine: {},
  open: { color: colors.accent, verticalAlign: 'middle' },
}));
