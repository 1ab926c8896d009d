import { TEXT_BLOCK } from '@/model/letters';
import { type MarkupDoc, parseMarkup } from '@/model/markup';
import { type CodeBlock, splitCodeBlocks, splitQuoteBlocks } from '@/model/markup-render';
import { checklistBoxes } from '@/model/rich-text-lists';
import { MOST_STYLED_FRAMES, splitLongText, VIEW_COST } from './long-text';

/** Its frame, its heading, a button and room to scroll. */
const CODE_COST = 5 * VIEW_COST;

/** A piece of a message that is drawn by itself. */
export interface TextBlock {
  content: MarkupDoc | CodeBlock;
  /** Nothing but its letters is shown. */
  isPlain?: boolean;
  isQuote: boolean;
  /** Neither the first one, nor does it go on with the lines of the block before. */
  isApart: boolean;
  /** Boxes of the message's lists that stand before it. */
  firstBox: number;
}

/** What a message's markup is drawn as, by the frames that it takes. */
export function textBlocks(markup: string): TextBlock[][] {
  const frames: TextBlock[][] = [[]];
  let firstBox = 0;
  let drawn = 0;
  const add = (content: MarkupDoc | CodeBlock, cost: number, isQuote = false, continues = false) => {
    if (drawn >= TEXT_BLOCK * frames.length) frames.push([]);
    frames.at(-1)!.push({ content, isQuote, isApart: drawn > 0 && !continues, firstBox });
    drawn += VIEW_COST + cost;
    const text = 'code' in content ? content.code : content.text;
    firstBox += checklistBoxes(text).length; // those in code are not drawn, but count
  };
  const addText = (whole: MarkupDoc, isQuote: boolean) => {
    for (const [index, { doc, cost }] of splitLongText(whole).entries()) add(doc, cost, isQuote, index > 0);
  };
  for (const { quote, doc } of splitQuoteBlocks(parseMarkup(markup))) {
    if (quote) {
      addText(doc, true);
      continue;
    }
    for (const piece of splitCodeBlocks(doc)) {
      // Long code comes in pieces of its own.
      if (piece.kind === 'code') add(piece.block, CODE_COST + Math.min(piece.block.code.length, TEXT_BLOCK));
      else addText(piece.doc, false);
    }
  }
  const rest = frames.splice(MOST_STYLED_FRAMES).flat();
  return rest.length > 0 ? [...frames, ...plainFrames(rest)] : frames;
}

function plainFrames(blocks: TextBlock[]): TextBlock[][] {
  const text = blocks.map(({ content }) => ('code' in content ? content.code : content.text)).join('\n');
  return splitLongText({ text, spans: [] }, []).map(({ doc }) => [
    { content: doc, isPlain: true, isQuote: false, isApart: false, firstBox: 0 },
  ]);
}
