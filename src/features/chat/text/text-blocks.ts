import { TEXT_BLOCK } from '@/model/letters';
import { type MarkupDoc, parseMarkup } from '@/model/markup';
import {
  type CodeBlock,
  splitCodeBlocks,
  splitLongText,
  splitQuoteBlocks,
  writtenLength,
} from '@/model/markup-render';
import { checklistBoxes } from '@/model/rich-text-lists';

/** A piece of a message that is drawn by itself. */
export interface TextBlock {
  content: MarkupDoc | CodeBlock;
  isQuote: boolean;
  /** Goes on with the lines of the block before. */
  continues: boolean;
  /** Boxes of the message's lists that stand before it. */
  firstBox: number;
  /** How much of the message is drawn with it. */
  end: number;
}

/** What a message's markup is drawn as. */
export function textBlocks(markup: string): TextBlock[] {
  const blocks: TextBlock[] = [];
  let firstBox = 0;
  let end = 0;
  const add = (content: MarkupDoc | CodeBlock, isQuote: boolean, continues: boolean) => {
    const isCode = 'code' in content;
    // Long code comes in blocks of its own.
    end += isCode ? Math.min(content.code.length, TEXT_BLOCK) : writtenLength(content);
    blocks.push({ content, isQuote, continues, firstBox, end });
    firstBox += checklistBoxes(isCode ? content.code : content.text).length; // those in code are not drawn, but count
  };
  const addText = (whole: MarkupDoc, isQuote: boolean) => {
    for (const [index, doc] of splitLongText(whole, TEXT_BLOCK).entries()) add(doc, isQuote, index > 0);
  };
  for (const { quote, doc } of splitQuoteBlocks(parseMarkup(markup))) {
    if (quote) {
      addText(doc, true);
      continue;
    }
    for (const piece of splitCodeBlocks(doc)) {
      if (piece.kind === 'code') add(piece.block, false, false);
      else addText(piece.doc, false);
    }
  }
  return blocks;
}
