import { LOCAL_SERVER_VALUES } from './local-server-values.ts';

const splitList = (text: string) => text.split(',');

/** Base URL of the REST API and the real-time channel, without a trailing slash. */
const apiBaseUrl = process.env.EXPO_PUBLIC_API_URL || 'http://localhost:4000';

/**
 * All URLs and deployment values of the app. Each can be overridden at build time by the environment variable
 * next to it. The bundler inlines the values, which works only where `process.env.NAME` is written out in
 * full.
 */
export const settings = {
  apiBaseUrl,
  /** Site of the public links to profiles, invites and sticker packs. */
  shortLinkSite: process.env.EXPO_PUBLIC_SHORT_LINK_SITE || 'http://localhost:8080',
  /** Other hosts whose "/@name" URLs are links to profiles, too. */
  profileLinkHosts: splitList(process.env.EXPO_PUBLIC_PROFILE_LINK_HOSTS || ''),
  /** Site with the privacy policy and the terms of use. */
  infoSite: process.env.EXPO_PUBLIC_INFO_SITE || `${apiBaseUrl}/info`,
  /** Prefixes of the access tokens of the service and of bots. Messages offer to copy such tokens. */
  accessTokenPrefixes: splitList(process.env.EXPO_PUBLIC_TOKEN_PREFIXES || 'ks_,bot_'),
  supportEmailAddress: process.env.EXPO_PUBLIC_SUPPORT_EMAIL || 'support@kestrup.example',
  /** The app's public news channel. */
  newsChannelUsername: process.env.EXPO_PUBLIC_NEWS_CHANNEL || 'kestrup_news',
  emojiAnimationSite: process.env.EXPO_PUBLIC_EMOJI_SITE || `${apiBaseUrl}/emoji`,
  googlePlayUrl: process.env.EXPO_PUBLIC_GOOGLE_PLAY_URL || '',
  ruStoreUrl: process.env.EXPO_PUBLIC_RUSTORE_URL || '',
  /** GIFs are loaded only from these hosts. */
  gifHosts: splitList(process.env.EXPO_PUBLIC_GIF_HOSTS || LOCAL_SERVER_VALUES.gifHosts),
  /** Attribution page of the GIF service. */
  gifAttributionUrl: process.env.EXPO_PUBLIC_GIF_ATTRIBUTION_URL || LOCAL_SERVER_VALUES.gifAttributionUrl,

  /** Key for the script of the map service. If it is empty, places cannot be picked on a map. */
  mapsKey: process.env.EXPO_PUBLIC_MAPS_KEY ?? 'local',
  /** By default the local server stands in for the map service, with a fictional town. */
  mapsServiceUrls: {
    scriptBaseUrl: process.env.EXPO_PUBLIC_MAPS_SCRIPT_URL || `${apiBaseUrl}/maps`,
    staticBaseUrl: process.env.EXPO_PUBLIC_MAPS_STATIC_URL || `${apiBaseUrl}/maps`,
    webBaseUrl: process.env.EXPO_PUBLIC_MAPS_WEB_URL || `${apiBaseUrl}/maps`,
    /** Scheme and host of the service's phone app; if empty, its website opens. */
    appLinkBase: process.env.EXPO_PUBLIC_MAPS_APP_LINK || '',
  },
  /** Our interactive map. Not on the app's own origin, where a third-party script could read the keys. */
  mapPageUrl: process.env.EXPO_PUBLIC_MAP_PAGE_URL || `${apiBaseUrl}/maps/page`,

  pushProjectId: process.env.EXPO_PUBLIC_PUSH_PROJECT_ID || '',

  /** The legacy text format. Every client and release needs the same values to decrypt stored texts. */
  stubPepper: process.env.EXPO_PUBLIC_STUB_PEPPER || LOCAL_SERVER_VALUES.stubPepper,
  stubMarker: process.env.EXPO_PUBLIC_STUB_MARKER || LOCAL_SERVER_VALUES.stubMarker,
  stubKindLabels: readLabels(process.env.EXPO_PUBLIC_STUB_KIND_LABELS),
};

export type StubKind = keyof typeof LOCAL_SERVER_VALUES.stubKindLabels;

/** Reads comma-separated labels, in the order of `LOCAL_SERVER_VALUES.stubKindLabels`. */
function readLabels(text: string | undefined): Record<StubKind, string> {
  if (!text) return LOCAL_SERVER_VALUES.stubKindLabels;
  const kinds = Object.keys(LOCAL_SERVER_VALUES.stubKindLabels) as StubKind[];
  const labels = text.split(',');
  // With the defaults instead, users would store names that a corrected build cannot read.
  if (labels.length !== kinds.length)
    throw new Error(`EXPO_PUBLIC_STUB_KIND_LABELS must list ${kinds.length} labels`);
  return Object.fromEntries(kinds.map((kind, index) => [kind, labels[index]])) as Record<StubKind, string>;
}
