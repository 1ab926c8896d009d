import { fetchedLater } from '@/ui/fetched-later';
import type { ChatView } from '../contract';
import { handleSendLocation } from './send-media';

const LocationPickerSheet = fetchedLater(() =>
  import('@/features/cards/places/place-picker').then((file) => file.LocationPickerSheet),
);

/** Asks for a place, and sends it. */
export function attachPlace(view: ChatView) {
  const close = () => view.store.setState({ sheet: null });
  view.store.setState({
    sheet: (
      <LocationPickerSheet
        onClose={close}
        onSend={(location) => {
          close();
          void handleSendLocation(view, location);
        }}
      />
    ),
  });
}
