import { LOCAL_SERVER_VALUES } from './local-server-values.ts';

const listOf = (text: string) => text.split(',');

/** REST and the real-time channel; no slash at the end. */
const apiBaseUrl = process.env.EXPO_PUBLIC_API_URL || 'http://localhost:4000';

/**
 * Every address and deployment value of the app. Each can be overridden by the environment
 * variable beside it when the app is built; the bundler puts the values in place, which it can
 * do only where `process.env.NAME` is written out in full.
 */
export const settings = {
  apiBaseUrl,
  /** Public links to profiles, invites and sticker packs. */
  shortLinkSite: process.env.EXPO_PUBLIC_SHORT_LINK_SITE || 'http://localhost:8080',
  /** Other hosts whose "/@name" addresses are links to profiles, too. */
  profileLinkHosts: listOf(process.env.EXPO_PUBLIC_PROFILE_LINK_HOSTS || ''),
  /** Privacy policy and terms of use. */
  infoSite: process.env.EXPO_PUBLIC_INFO_SITE || `${apiBaseUrl}/info`,
  /** How access tokens of the service and of bots begin: the text of a message offers to copy them. */
  accessTokenPrefixes: listOf(process.env.EXPO_PUBLIC_TOKEN_PREFIXES || 'ks_,bot_'),
  supportEmailAddress: process.env.EXPO_PUBLIC_SUPPORT_EMAIL || 'support@kestrup.example',
  /** Our public channel. */
  newsChannelUsername: process.env.EXPO_PUBLIC_NEWS_CHANNEL || 'kestrup_news',
  emojiAnimationSite: process.env.EXPO_PUBLIC_EMOJI_SITE || `${apiBaseUrl}/emoji`,
  googlePlayUrl: process.env.EXPO_PUBLIC_GOOGLE_PLAY_URL || '',
  ruStoreUrl: process.env.EXPO_PUBLIC_RUSTORE_URL || '',
  /** Animated pictures are taken from these hosts only. */
  gifHosts: listOf(process.env.EXPO_PUBLIC_GIF_HOSTS || LOCAL_SERVER_VALUES.gifHosts),
  /** Where the GIF service tells of itself. */
  gifAttributionUrl: process.env.EXPO_PUBLIC_GIF_ATTRIBUTION_URL || LOCAL_SERVER_VALUES.gifAttributionUrl,

  /** Of the maps service's script. With an empty key nobody picks places on a map. */
  mapsKey: process.env.EXPO_PUBLIC_MAPS_KEY ?? 'local',
  /** The local server stands in for the service with a town of its own. */
  mapsServiceUrls: {
    scriptBaseUrl: process.env.EXPO_PUBLIC_MAPS_SCRIPT_URL || `${apiBaseUrl}/maps`,
    staticBaseUrl: process.env.EXPO_PUBLIC_MAPS_STATIC_URL || `${apiBaseUrl}/maps`,
    webBaseUrl: process.env.EXPO_PUBLIC_MAPS_WEB_URL || `${apiBaseUrl}/maps`,
    /** Scheme and host of the service's phone app; without them its site opens. */
    appLinkBase: process.env.EXPO_PUBLIC_MAPS_APP_LINK || '',
  },
  /** Our interactive map as a page. Not on the app's own address, where a foreign script could read its keys. */
  mapPageUrl: process.env.EXPO_PUBLIC_MAP_PAGE_URL || `${apiBaseUrl}/maps/page`,

  pushProjectId: process.env.EXPO_PUBLIC_PUSH_PROJECT_ID || '',

  /** The legacy text form: the same on every client and in every release, or stored texts no longer open. */
  stubPepper: process.env.EXPO_PUBLIC_STUB_PEPPER || LOCAL_SERVER_VALUES.stubPepper,
  stubMarker: process.env.EXPO_PUBLIC_STUB_MARKER || LOCAL_SERVER_VALUES.stubMarker,
  stubKindLabels: readLabels(process.env.EXPO_PUBLIC_STUB_KIND_LABELS),
};

export type StubKind = keyof typeof LOCAL_SERVER_VALUES.stubKindLabels;

/** Six texts separated by commas, in the order of the table of development values. */
function readLabels(text: string | undefined): Record<StubKind, string> {
  const kinds = Object.keys(LOCAL_SERVER_VALUES.stubKindLabels) as StubKind[];
  const labels = text ? text.split(',') : [];
  if (labels.length !== kinds.length) return LOCAL_SERVER_VALUES.stubKindLabels;
  return Object.fromEntries(kinds.map((kind, index) => [kind, labels[index]])) as Record<StubKind, string>;
}
