import { useState } from 'react';
import { Keyboard, Pressable, Text, useWindowDimensions, View } from 'react-native';
import { KeyboardStickyView } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import type { PickedMedia } from '@/model/types/media';
import { hasGalleryPage } from '@/platform/gallery';
import { confirmAction } from '@/store/alert-store';
import { Backdrop } from '@/ui/backdrop';
import { SheetModal } from '@/ui/bottom-sheet';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { CaptionRow } from './caption-row';
import { FilesPage } from './files-page';
import { GalleryGrid, MAX_SHEET_WIDTH } from './gallery-grid';
import { formatSelectionTitle } from './gallery-texts';
import { type RecentFile, stageRecentFile } from './recent-files';
import { toPickedMedia } from './recent-media';
import { type SheetTab, SheetTabs } from './sheet-tabs';
import { useGalleryPages } from './use-gallery-pages';

export interface AttachmentPickerSheetProps {
  /** Receives the items in the order of selection. The sheet stays open until its parent unmounts it. */
  onSend(items: PickedMedia[], caption: string): void;
  onPickFile(): void;
  onPickRecentFile?(file: StagedAttachment): void;
  onPickCamera(): void;
  /** Opens the system's own picker if the gallery cannot be read. */
  onPickImageFallback(): void;
  /** Further tabs, each of which opens a separate sheet. */
  extraTabs?: SheetTab[];
  onClose(): void;
}

const MAX_HEIGHT_FRACTION = 0.82;
/** Keeps the last row of a page above the caption and the tabs. */
const FOOTER_HEIGHT = 130;

/** Sheet for attaching photos, videos and files to a message. */
export function AttachmentPickerSheet(props: AttachmentPickerSheetProps) {
  const styles = useStyles();
  const { height } = useWindowDimensions();
  const { bottom } = useSafeAreaInsets();
  const hasGallery = hasGalleryPage();
  const gallery = useGalleryPages();
  const [page, setPage] = useState<'gallery' | 'files'>(hasGallery ? 'gallery' : 'files');
  const [selection, setSelection] = useState<string[]>([]);
  const [caption, setCaption] = useState('');
  const [tabsHeight, setTabsHeight] = useState(0);

  const close = () => {
    Keyboard.dismiss();
    props.onClose();
  };
  const closeThen = (action: () => void) => () => {
    close();
    action();
  };
  const confirmClose = () => {
    if (selection.length === 0) return close();
    confirmAction('Сбросить выбор', 'Закрыть меню вложений?', 'Сбросить', close);
  };
  const toggle = (id: string) =>
    setSelection((selectedIds) =>
      selectedIds.includes(id) ? selectedIds.filter((selectedId) => selectedId !== id) : [...selectedIds, id],
    );
  const send = () => {
    const selectedItems = selection.flatMap((id) => gallery.items.find((item) => item.id === id) ?? []);
    if (selectedItems.length > 0) props.onSend(selectedItems.map(toPickedMedia), caption.trim());
  };
  const pickRecent = async (recent: RecentFile) => {
    const file = await stageRecentFile(recent);
    if (!file) return;
    close();
    props.onPickRecentFile?.(file);
  };
  const openGallery = hasGallery ? () => setPage('gallery') : closeThen(props.onPickImageFallback);
  const tabs: SheetTab[] = [
    { icon: 'image', label: 'Галерея', isActive: page === 'gallery', onPress: openGallery },
    { icon: 'file', label: 'Файл', isActive: page === 'files', onPress: () => setPage('files') },
    ...(props.extraTabs ?? []).map((tab) => ({ ...tab, onPress: closeThen(tab.onPress) })),
  ];
  const footerHeight = FOOTER_HEIGHT + bottom;
  const maxHeight = height * MAX_HEIGHT_FRACTION;

  return (
    <SheetModal visible onRequestClose={confirmClose}>
      <Backdrop style={styles.backdrop} onPress={confirmClose} />
      <View style={[styles.sheet, hasGallery ? { height: maxHeight } : { maxHeight }]}>
        <SheetHeader
          title={page === 'files' ? 'Файлы' : formatSelectionTitle(selection.length)}
          onReset={selection.length > 0 ? () => setSelection([]) : undefined}
        />
        {page === 'gallery' ? (
          <GalleryGrid
            gallery={gallery}
            selection={selection}
            onToggle={toggle}
            onPickCamera={closeThen(props.onPickCamera)}
            onOpenSystemPicker={closeThen(props.onPickImageFallback)}
            bottomInset={footerHeight}
          />
        ) : (
          <FilesPage
            onPickFile={closeThen(props.onPickFile)}
            onPickGallery={openGallery}
            onPickCamera={closeThen(props.onPickCamera)}
            onPickRecent={props.onPickRecentFile && ((file) => void pickRecent(file))}
            bottomInset={hasGallery ? footerHeight : tabsHeight}
          />
        )}
        {selection.length > 0 ? (
          <KeyboardStickyView
            style={[styles.floating, { bottom: tabsHeight }]}
            offset={{ opened: tabsHeight }}
          >
            <CaptionRow caption={caption} onChange={setCaption} count={selection.length} onSend={send} />
          </KeyboardStickyView>
        ) : null}
        <View
          style={[styles.floating, styles.tabs, { paddingBottom: bottom }]}
          onLayout={({ nativeEvent }) => setTabsHeight(nativeEvent.layout.height)}
        >
          <SheetTabs tabs={tabs} />
        </View>
      </View>
    </SheetModal>
  );
}

/** The handle only shows where the sheet comes from; it cannot be dragged. */
function SheetHeader({ title, onReset }: { title: string; onReset?(): void }) {
  const styles = useStyles();
  return (
    <>
      <View style={styles.handle} />
      <View style={styles.header}>
        <Text style={styles.title} accessibilityRole="header" numberOfLines={1}>
          {title}
        </Text>
        {onReset ? (
          <Pressable {...hitArea(12)} accessibilityRole="button" style={pressFade(null)} onPress={onReset}>
            <Text style={styles.reset}>Сбросить</Text>
          </Pressable>
        ) : null}
      </View>
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  backdrop: { flex: 1 },
  sheet: {
    width: '100%',
    maxWidth: MAX_SHEET_WIDTH,
    alignSelf: 'center',
    overflow: 'hidden',
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surface,
  },
  handle: {
    alignSelf: 'center',
    width: 36,
    height: 4,
    marginTop: 8,
    borderRadius: 2,
    backgroundColor: colors.border,
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingTop: 10,
    paddingBottom: 12,
  },
  title: { flex: 1, color: colors.text, fontSize: 17, lineHeight: 22, fontWeight: '600' },
  reset: { color: colors.accent, fontSize: 15, fontWeight: '600' },
  floating: { position: 'absolute', left: 0, right: 0, bottom: 0 },
  tabs: { borderTopWidth: 1, borderTopColor: colors.border, backgroundColor: colors.surface },
}));
