import { applicationId } from './device-info';

/**
 * Returns whether another app provides the content. An app could also share a URI of our own providers, and
 * the user would send one of our private files. Android ignores a user ID before the provider's name, and
 * decodes the name.
 */
export function isContentOfOtherApp(uri: string): boolean {
  const [, provider] = /^content:\/\/(?:\d+@)?([^/\\%@]+)(?:\/|$)/.exec(uri) ?? [];
  return provider !== undefined && !provider.startsWith(`${applicationId}.`);
}
