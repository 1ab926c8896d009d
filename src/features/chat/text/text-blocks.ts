import { TEXT_CHUNK_LENGTH } from '@/model/graphemes';
import { type MarkupDoc, parseMarkup } from '@/model/markup';
import { type CodeBlock, splitCodeBlocks, splitQuoteBlocks } from '@/model/markup-render';
import { checklistBoxes } from '@/model/rich-text-lists';
import { MAX_STYLED_FRAMES, splitLongText, VIEW_COST } from './long-text';

/** The views of a code block besides its text: the box, the header, a button and a scroll view. */
const CODE_COST = 5 * VIEW_COST;

/** A piece of a message that renders separately. */
export interface TextBlock {
  content: MarkupDoc | CodeBlock;
  /** Rendered as plain text. */
  isPlain?: boolean;
  isQuote: boolean;
  /** False for the first block, and for one that continues the text of the previous block. */
  hasGapAbove: boolean;
  /** Number of checkboxes in the message before this block. */
  firstBox: number;
}

/** Splits the markup of a message into blocks, grouped by the frame in which they render. */
export function splitTextBlocks(markup: string): TextBlock[][] {
  const frames: TextBlock[][] = [[]];
  let firstBox = 0;
  let totalCost = 0;
  const add = (content: MarkupDoc | CodeBlock, cost: number, isQuote = false, continues = false) => {
    if (totalCost >= TEXT_CHUNK_LENGTH * frames.length) frames.push([]);
    frames.at(-1)!.push({ content, isQuote, hasGapAbove: totalCost > 0 && !continues, firstBox });
    totalCost += VIEW_COST + cost;
    const text = 'code' in content ? content.code : content.text;
    firstBox += checklistBoxes(text).length; // those in code are not rendered, but still count
  };
  const addText = (fullDoc: MarkupDoc, isQuote: boolean) => {
    for (const [index, { doc, cost }] of splitLongText(fullDoc).entries()) add(doc, cost, isQuote, index > 0);
  };
  for (const { quote, doc } of splitQuoteBlocks(parseMarkup(markup))) {
    if (quote) {
      addText(doc, /* isQuote */ true);
      continue;
    }
    for (const piece of splitCodeBlocks(doc)) {
      // The code block itself spreads long code over several frames.
      if (piece.kind === 'code')
        add(piece.block, CODE_COST + Math.min(piece.block.code.length, TEXT_CHUNK_LENGTH));
      else addText(piece.doc, /* isQuote */ false);
    }
  }
  const rest = frames.splice(MAX_STYLED_FRAMES).flat();
  return rest.length > 0 ? [...frames, ...createPlainFrames(rest)] : frames;
}

function createPlainFrames(blocks: TextBlock[]): TextBlock[][] {
  const text = blocks.map(({ content }) => ('code' in content ? content.code : content.text)).join('\n');
  return splitLongText({ text, spans: [] }, []).map(({ doc }) => [
    { content: doc, isPlain: true, isQuote: false, hasGapAbove: false, firstBox: 0 },
  ]);
}
