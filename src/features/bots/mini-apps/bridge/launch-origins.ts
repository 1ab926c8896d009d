import type { SourcePage } from './context';

/** Distinguishes pages reached by the launch, redirects included, from pages behind their links. */
export function trackLaunchOrigins(uri: string) {
  const origins = new Set([new URL(uri).origin]);
  let isFinished = false;
  return {
    addOrigin(origin: string) {
      if (!isFinished) origins.add(origin);
    },
    finish() {
      isFinished = true;
    },
    getPage: (origin: string): SourcePage => ({ origin, isLaunchPage: origins.has(origin) }),
  };
}
