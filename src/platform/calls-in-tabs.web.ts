const tabs = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('kestrup-calls');

/** A call that comes in rings in all tabs; one that is placed is known to its own alone. */
export function tellTabsOfCall() {
  tabs?.postMessage('begins');
}

export function onCallInOtherTab(act: () => void): () => void {
  const hear = () => act();
  tabs?.addEventListener('message', hear);
  return () => tabs?.removeEventListener('message', hear);
}
