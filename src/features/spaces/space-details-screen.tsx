import { useLocalSearchParams, useRouter } from 'expo-router';
import { type ComponentRef, type RefObject, useRef, useState } from 'react';
import { View } from 'react-native';
import { ShareQr } from '@/features/people/qr/share-qr';
import { isSpaceManager } from '@/model/spaces';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { KeyboardAvoidingArea } from '@/ui/keyboard-avoiding-area';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { HeaderButton, PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useDetailPopupLayout } from '@/ui/wide-layout';
import { SpaceOverview } from './details/space-overview';
import type { SpacePage } from './details/space-pages-store';
import { SpacePeople } from './details/space-people';
import { useSpaceActions } from './details/use-space-actions';
import { useSpacePage } from './details/use-space-page';

const LIST_TITLES = { users: 'Пользователи', bots: 'Боты' };

/** Page of a space, or the list of its people or bots. */
export function SpaceDetailsScreen() {
  const styles = useStyles();
  const router = useRouter();
  const { spaceId, view } = useLocalSearchParams<{ spaceId: string; view?: string }>();
  const isPopup = useDetailPopupLayout();
  const frame = useRef<ComponentRef<typeof View>>(null);
  const { page, space, loadError } = useSpacePage(spaceId);
  const list = view === 'users' || view === 'bots' ? view : null;
  const loadedList = page ? list : null;
  const title = loadedList ? LIST_TITLES[loadedList] : 'Информация о пространстве';
  const canEdit = space && isSpaceManager(space);
  const button =
    canEdit && !loadedList ? (
      <HeaderButton
        icon="edit-2"
        label="Изменить"
        onPress={() => router.push({ pathname: '/space/edit', params: { spaceId } })}
      />
    ) : null;
  return (
    <DetailPopupFrame title={title} headerRight={button}>
      <KeyboardAvoidingArea style={styles.screen}>
        <View ref={frame} style={styles.frame}>
          {isPopup ? null : <PhoneScreenHeader title={title} right={button} />}
          {page ? (
            <Content key={page.space.id} page={page} list={list} frame={frame} />
          ) : (
            <LoadingPlaceholder {...loadError} style={styles.waiting} />
          )}
          <BottomNavScrim />
        </View>
      </KeyboardAvoidingArea>
    </DetailPopupFrame>
  );
}

interface ContentProps {
  page: SpacePage;
  list: 'users' | 'bots' | null;
  frame: RefObject<ComponentRef<typeof View> | null>;
}

/** The page and its menus and sheets, which cover the whole frame, including a phone's header. */
function Content({ page, list, frame }: ContentProps) {
  const actions = useSpaceActions(page.space);
  const [qrLink, setQrLink] = useState<string | null>(null);
  return (
    <>
      {list ? (
        <SpacePeople page={page} actions={actions} view={list} />
      ) : (
        <SpaceOverview page={page} actions={actions} frame={frame} onShowQr={setQrLink} />
      )}
      {qrLink ? <ShareQr link={qrLink} label={page.name} onClose={() => setQrLink(null)} /> : null}
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  frame: { flex: 1 },
  waiting: { marginTop: 40 },
}));
