import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { fetchPack, stickerFileUrl } from '@/api/stickers-api';
import type { StickerPack } from '@/model/types/stickers';
import { fallbackIfRefused } from '@/session/api-client';
import { useStickersStore } from '@/store/stickers-store';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { Button } from '@/ui/button';
import { DETAIL_POPUP_MAX_WIDTH, DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ListNotice } from '@/ui/list-notice';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { HeaderButton, PhoneScreenHeader } from '@/ui/screen-header';
import { SHOW_DESKTOP_SCROLLBAR } from '@/ui/scroll-helpers';
import { makeStyles } from '@/ui/theme/make-styles';
import { usePageQuery } from '@/ui/use-page-query';
import { useDetailPopupLayout } from '@/ui/wide-layout';
import { shareStickerPack } from './pack-links';
import { BOTTOM_BAR_INSET, BottomBar } from './packs/bottom-bar';
import { alertPackChangeFailed, stickerCountText } from './packs/pack-texts';
import { useRefreshPacks } from './packs/use-refresh-packs';
import { StickerImage } from './stickers/sticker-image';
import { StickerVisibilityContext, useStickerVisibilityController } from './stickers/sticker-visibility';

const GRID_MARGIN = 12;
const MAX_COLUMNS = 5;
const MAX_GRID_WIDTH = 640;

/** All stickers of one pack, possibly opened from a link. */
export function StickerPackScreen() {
  const { packId } = useLocalSearchParams<{ packId: string }>();
  return <PackById key={packId} packId={packId} />;
}

function PackById({ packId }: { packId: string }) {
  const styles = useStyles();
  const { value: pack, loadError } = usePack(packId);
  return (
    <DetailPopupFrame label={pack?.title ?? 'Набор стикеров'}>
      <View style={styles.screen}>
        <PhoneScreenHeader
          title={pack?.title ?? 'Набор стикеров'}
          right={
            pack ? (
              <HeaderButton
                icon="share"
                label="Поделиться"
                onPress={() => shareStickerPack(pack.id, pack.title)}
              />
            ) : null
          }
        />
        {pack ? (
          <>
            <StickerGrid pack={pack} />
            <Footer pack={pack} />
          </>
        ) : null}
        {pack === null ? <ListNotice>Набор не найден или ссылка устарела</ListNotice> : null}
        {pack === undefined ? <LoadingPlaceholder {...loadError} style={styles.loading} /> : null}
        <BottomNavScrim />
      </View>
    </DetailPopupFrame>
  );
}

/** Returns null for a pack that no longer exists. */
function usePack(packId: string) {
  useRefreshPacks();
  return usePageQuery(packId, () => fallbackIfRefused(fetchPack(packId), null));
}

function StickerGrid({ pack }: { pack: StickerPack }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { width } = useWindowDimensions();
  const isCard = useDetailPopupLayout();
  const visibility = useStickerVisibilityController();
  const cellSize = Math.floor((Math.min(width, MAX_GRID_WIDTH) - 2 * GRID_MARGIN) / MAX_COLUMNS);
  const availableWidth = (isCard ? DETAIL_POPUP_MAX_WIDTH : width) - 2 * GRID_MARGIN;
  const columns = Math.min(MAX_COLUMNS, Math.floor(availableWidth / cellSize));
  return (
    <StickerVisibilityContext value={visibility.ctx}>
      <ScrollView
        contentContainerStyle={[styles.grid, { paddingBottom: bottom + BOTTOM_BAR_INSET }]}
        showsVerticalScrollIndicator={SHOW_DESKTOP_SCROLLBAR}
        scrollEventThrottle={100}
        onScroll={visibility.notify}
        onContentSizeChange={visibility.notify}
      >
        <View style={[styles.cells, { width: columns * cellSize }]}>
          {pack.stickers.map(({ id, mime }) => (
            <View key={id} style={[styles.cell, { width: cellSize, height: cellSize }]}>
              <StickerImage uri={stickerFileUrl(id)} mime={mime} style={styles.sticker} />
            </View>
          ))}
        </View>
      </ScrollView>
    </StickerVisibilityContext>
  );
}

function Footer({ pack }: { pack: StickerPack }) {
  const styles = useStyles();
  const isInstalled = useStickersStore((state) => state.packs.some(({ id }) => id === pack.id));
  const [isBusy, setBusy] = useState(false);
  const count = stickerCountText(pack.stickerCount);

  const toggle = async () => {
    const { install, uninstall } = useStickersStore.getState();
    setBusy(true);
    await (isInstalled ? uninstall(pack.id) : install(pack)).catch(alertPackChangeFailed);
    setBusy(false);
  };
  return (
    <BottomBar>
      {pack.isOwn ? (
        <Text style={styles.ownPackText}>Это ваш набор · {count}</Text>
      ) : (
        <Button
          label={`${isInstalled ? 'Удалить' : 'Добавить'} ${count}`}
          variant={isInstalled ? 'danger' : 'filled'}
          busy={isBusy}
          onPress={toggle}
        />
      )}
    </BottomBar>
  );
}

const useStyles = makeStyles((colors) => ({
  loading: { marginTop: 40 },
  screen: { flex: 1, backgroundColor: colors.background },
  grid: { alignItems: 'center', paddingTop: GRID_MARGIN },
  cells: { flexDirection: 'row', flexWrap: 'wrap' },
  cell: { padding: 4 },
  sticker: { flex: 1 },
  ownPackText: {
    paddingVertical: 12,
    color: colors.textSecondary,
    fontSize: 15,
    lineHeight: 22,
    textAlign: 'center',
  },
}));
