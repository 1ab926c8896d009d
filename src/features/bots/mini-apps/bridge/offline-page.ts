import { insertFirst, scriptElement } from '@/messaging/offline-mini-apps/markup';
import { NATIVE_BRIDGE_SCRIPT } from './page-scripts';

/** Restores the launch parameters in the URL of an offline copy, where the page looks for them. */
function restoreFragmentScript(uri: string): string {
  const hashIndex = uri.indexOf('#');
  if (hashIndex < 0) return '';
  return `try {
  history.replaceState(null, '', location.pathname + location.search + ${JSON.stringify(uri.slice(hashIndex))});
} catch (error) {}`;
}

/** Embeds the bridge in the page, because a phone may run injected scripts too late for the page's own. */
export function embedBridge(html: string, uri: string): string {
  return insertFirst(html, scriptElement(`${NATIVE_BRIDGE_SCRIPT}\n${restoreFragmentScript(uri)}`));
}
