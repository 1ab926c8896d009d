/**
 * Values of the local server, for development and tests. They protect nothing: a real deployment sets its own
 * through the environment (see settings.ts) before its first release.
 */
export const LOCAL_SERVER_VALUES = {
  stubPepper: 'local-server-pepper-for-development-and-tests-only',
  stubMarker: 'KSTP',
  gifHosts: 'media.gifs.example,static.gifs.example',
  gifAttributionUrl: 'https://gifs.example',
  stubKindLabels: {
    groupMetadata: 'group-metadata',
    topicTitle: 'topic-title-v1',
    spaceText: 'space-text-v1',
    contactAlias: 'contact-alias',
    contactNote: 'contact-note-1',
    contactPhoto: 'contact-photo',
  },
} as const;
