import { Redirect, useLocalSearchParams } from 'expo-router';

/** Target of shared links to sticker packs. */
export function GetStickersLink() {
  const { packId = '' } = useLocalSearchParams<{ packId?: string }>();
  return <Redirect href={`/stickers/pack/${encodeURIComponent(packId)}`} />;
}
