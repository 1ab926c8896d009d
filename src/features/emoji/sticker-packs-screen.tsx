import { useState } from 'react';
import { type NativeScrollEvent, ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { StickerPack } from '@/model/types/stickers';
import { confirmAction } from '@/store/alert-store';
import { useStickersStore } from '@/store/stickers-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { Button } from '@/ui/button';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { LOADING_FAILED } from '@/ui/query-status';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { SHOW_DESKTOP_SCROLLBAR } from '@/ui/scroll-helpers';
import { SectionHeading } from '@/ui/section-heading';
import { makeStyles } from '@/ui/theme/make-styles';
import { copyStickerPackLink, shareStickerPack } from './pack-links';
import { CatalogEntry, CatalogPlaceholder } from './packs/catalog-entry';
import { InstalledPacks } from './packs/installed-packs';
import { alertPackChangeFailed } from './packs/pack-texts';
import { useCatalog } from './packs/use-catalog';
import { useRefreshPacks } from './packs/use-refresh-packs';
import { StickerVisibilityContext, useStickerVisibilityController } from './stickers/sticker-visibility';

const CATALOG_PAGE_SIZE = 10;
/** More packs are rendered before the end of the list is in view. */
const LOAD_MORE_DISTANCE = 900;
const PLACEHOLDERS = [1, 2, 3, 4, 5, 6, 7, 8, 9];

/** The user's sticker packs, and a catalogue of more. */
export function StickerPacksScreen() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const packs = useStickersStore((state) => state.packs);
  const [search, setSearch] = useState('');
  const [menuPack, setMenuPack] = useState<StickerPack | null>(null);
  const [isReordering, setReordering] = useState(false);
  const [visibleCount, setVisibleCount] = useState(CATALOG_PAGE_SIZE);
  const { busyId, runChange } = useBusyPack();
  const { status, value: catalog, retry } = useCatalog(search);
  const visibility = useStickerVisibilityController();
  useRefreshPacks();

  const availablePacks = catalog?.filter(({ id }) => !packs.some((pack) => pack.id === id));
  const isLoading = !catalog && status === 'loading';
  const isEmpty = !isLoading && !availablePacks?.length;
  const onScroll = ({ contentOffset, contentSize, layoutMeasurement }: NativeScrollEvent) => {
    visibility.notify();
    const visibleBottom = contentOffset.y + layoutMeasurement.height;
    if (visibleBottom > contentSize.height - LOAD_MORE_DISTANCE)
      setVisibleCount((count) => count + CATALOG_PAGE_SIZE);
  };

  return (
    <DetailPopupFrame label="Наборы стикеров">
      <View style={styles.screen}>
        <PhoneScreenHeader title="Наборы стикеров" />
        <StickerVisibilityContext value={visibility.ctx}>
          <ScrollView
            contentContainerStyle={{ paddingBottom: bottom + 24 }}
            {...SEARCHABLE_LIST_PROPS}
            showsVerticalScrollIndicator={SHOW_DESKTOP_SCROLLBAR}
            scrollEnabled={!isLoading}
            scrollEventThrottle={100}
            onScroll={({ nativeEvent }) => onScroll(nativeEvent)}
            onContentSizeChange={visibility.notify}
          >
            <ListSearchField value={search} onChangeText={setSearch} placeholder="Поиск наборов" />
            {!search && packs.length > 0 ? (
              <>
                <SectionHeading text="Мои наборы">
                  {isReordering ? (
                    <Button variant="link" small label="Готово" onPress={() => setReordering(false)} />
                  ) : null}
                </SectionHeading>
                <InstalledPacks
                  packs={packs}
                  busyId={busyId}
                  isReordering={isReordering}
                  onOpenMenu={setMenuPack}
                />
              </>
            ) : null}
            <SectionHeading text={search ? 'Найденные наборы' : 'Все наборы'} />
            {isLoading ? PLACEHOLDERS.map((key) => <CatalogPlaceholder key={key} />) : null}
            {isEmpty ? (
              <ListNotice status={status} failure={LOADING_FAILED} onRetry={retry}>
                {search ? 'Ничего не нашли' : 'Новых наборов пока нет'}
              </ListNotice>
            ) : null}
            {availablePacks?.slice(0, visibleCount).map((pack) => (
              <CatalogEntry
                key={pack.id}
                pack={pack}
                isBusy={pack.id === busyId}
                onAdd={() => runChange(pack.id, () => useStickersStore.getState().install(pack))}
              />
            ))}
          </ScrollView>
        </StickerVisibilityContext>
        <BottomNavScrim />
        {menuPack ? (
          <PackMenu
            pack={menuPack}
            onClose={() => setMenuPack(null)}
            onReorder={packs.length > 1 ? () => setReordering(true) : null}
            onRemove={() => removePack(menuPack, runChange)}
          />
        ) : null}
      </View>
    </DetailPopupFrame>
  );
}

type RunChange = (packId: string, change: () => Promise<void>) => Promise<void>;

/** Tracks the pack that is being changed. */
function useBusyPack(): { busyId: string | null; runChange: RunChange } {
  const [busyId, setBusyId] = useState<string | null>(null);
  return {
    busyId,
    async runChange(packId, change) {
      setBusyId(packId);
      await change().catch(alertPackChangeFailed);
      setBusyId(null);
    },
  };
}

/** Uninstalls a pack. The user's own is deleted for everyone instead, after a confirmation. */
function removePack({ id, title, isOwn }: StickerPack, runChange: RunChange) {
  const { uninstall, deletePack } = useStickersStore.getState();
  if (!isOwn) return void runChange(id, () => uninstall(id));
  confirmAction('Удалить набор?', `«${title}» исчезнет у всех, кто его добавил.`, 'Удалить', () =>
    runChange(id, () => deletePack(id)),
  );
}

interface PackMenuProps {
  pack: StickerPack;
  onClose(): void;
  /** Null when there is nothing to reorder. */
  onReorder: (() => void) | null;
  onRemove(): void;
}

function PackMenu({ pack, onClose, onReorder, onRemove }: PackMenuProps) {
  const items: ActionMenuItem[] = [
    { icon: 'link', label: 'Копировать ссылку', onPress: () => copyStickerPackLink(pack.id) },
    { icon: 'share', label: 'Поделиться', onPress: () => shareStickerPack(pack.id, pack.title) },
    { icon: 'trash-2', label: 'Удалить', destructive: true, onPress: onRemove },
  ];
  if (onReorder) items.splice(1, 0, { icon: 'menu', label: 'Изменить порядок', onPress: onReorder });
  return <ActionMenu title={pack.title} items={items} onClose={onClose} />;
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
}));
