import { useEffect, useState } from 'react';
import { noteBegun, recallBegun } from './begun-notes';

type CodeNote = 'registration-code' | 'reset-code' | 'email-change-code' | 'child-code' | 'child-link-code';

/** Where a code is on its way to. It outlives the page, which a phone may drop while its owner reads his mail. */
export function useAskedAddress(name: CodeNote) {
  const [asked, setAsked] = useState(() => recallBegun<string>(name));
  useEffect(() => noteBegun(name, asked), [name, asked]);
  useEffect(() => () => noteBegun(name, null), [name]);
  return [asked, setAsked] as const;
}
