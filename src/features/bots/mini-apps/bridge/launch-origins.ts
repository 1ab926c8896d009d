import type { SourcePage } from './context';

/** Distinguishes pages reached by the launch, redirects included, from pages behind their links. */
export function trackLaunchOrigins(uri: string) {
  const origins = new Set([new URL(uri).origin]);
  let isOver = false;
  return {
    reach(origin: string) {
      if (!isOver) origins.add(origin);
    },
    end() {
      isOver = true;
    },
    pageOf: (origin: string): SourcePage => ({ origin, isLaunched: origins.has(origin) }),
  };
}
