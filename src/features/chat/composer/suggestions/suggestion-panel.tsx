import type { ComposerDocument } from '../composer-document';
import { useCommandRows } from './command-rows';
import { useInlineRows } from './inline-rows';
import { useMentionRows } from './mention-rows';
import { SuggestionList } from './suggestion-list';

/** Completes names and commands, and shows the results of inline bots. */
export function SuggestionPanel({ message }: { message: ComposerDocument }) {
  const rows = [...useInlineRows(message), ...useMentionRows(message), ...useCommandRows(message)];
  return <SuggestionList rows={rows} />;
}
