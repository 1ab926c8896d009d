import { insertFirst, scriptElement } from '@/messaging/mini-app-copies/markup';
import { NATIVE_BRIDGE_SCRIPT } from './page-scripts';

/** The page finds its launch parameters in its address, also when that is the one of a copy. */
function restoreFragmentScript(uri: string): string {
  const mark = uri.indexOf('#');
  if (mark < 0) return '';
  return `try {
  history.replaceState(null, '', location.pathname + location.search + ${JSON.stringify(uri.slice(mark))});
} catch (error) {}`;
}

/** A phone may run what is injected too late for the scripts that stand in the page. */
export function withBridge(html: string, uri: string): string {
  return insertFirst(html, scriptElement(`${NATIVE_BRIDGE_SCRIPT}\n${restoreFragmentScript(uri)}`));
}
