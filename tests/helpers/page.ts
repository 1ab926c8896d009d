import { act, createElement, Fragment, type ReactNode } from 'react';
// @ts-expect-error the package has no types
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach } from 'vitest';

/** Gives each test an empty page to render into. Requires `@vitest-environment jsdom`. */
export function openPage() {
  let root: { render(node: ReactNode): void; unmount(): void };
  beforeEach(() => {
    Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
    root = createRoot(document.body.appendChild(document.createElement('div')));
  });
  afterEach(() => act(() => root.unmount()));
  return {
    show: (...children: ReactNode[]) => act(() => root.render(createElement(Fragment, null, ...children))),
  };
}
