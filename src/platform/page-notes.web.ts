/** As long as the browser tab lives. */
export const readPageNote = (name: string): string | null => sessionStorage.getItem(`brantlow:${name}`);

export function writePageNote(name: string, text: string | null) {
  if (text === null) sessionStorage.removeItem(`brantlow:${name}`);
  else sessionStorage.setItem(`brantlow:${name}`, text);
}
