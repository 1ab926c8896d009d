import type { ComposerDocument } from '../composer-document';
import { useCommandRows } from './command-rows';
import { useInlineRows } from './inline-rows';
import { useMentionRows } from './mention-rows';
import { SuggestionList } from './suggestion-list';

/** Completes what is being typed: names, commands, and what bots answer. */
export function SuggestionPanel({ message }: { message: ComposerDocument }) {
  const rows = [...useInlineRows(message), ...useMentionRows(message), ...useCommandRows(message)];
  return <SuggestionList rows={rows} />;
}
