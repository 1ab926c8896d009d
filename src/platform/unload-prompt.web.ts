const ask = (event: Event) => event.preventDefault();

/** Sets whether the browser asks before it closes or reloads the page. */
export function setUnloadPrompt(asks: boolean) {
  if (asks) window.addEventListener('beforeunload', ask);
  else window.removeEventListener('beforeunload', ask);
}
