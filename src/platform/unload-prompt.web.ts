const preventUnload = (event: Event) => event.preventDefault();

/** Sets whether the browser asks before it closes or reloads the page. */
export function setUnloadPrompt(isEnabled: boolean) {
  if (isEnabled) window.addEventListener('beforeunload', preventUnload);
  else window.removeEventListener('beforeunload', preventUnload);
}
