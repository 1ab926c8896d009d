import { useRouter } from 'expo-router';
import { ActionMenu } from '@/ui/action-menu';

interface ProfilePhoneMenuProps {
  phone: string;
  onCallOutside(phone: string): void;
  onClose(): void;
}

export function ProfilePhoneMenu({ phone, onCallOutside, onClose }: ProfilePhoneMenuProps) {
  const router = useRouter();
  const closeFirst = (act: () => void) => () => {
    onClose();
    act();
  };
  return (
    <ActionMenu
      title={phone}
      items={[
        {
          icon: 'phone',
          label: 'Позвонить в приложении',
          onPress: closeFirst(() => router.push({ pathname: '/calls/new', params: { number: phone } })),
        },
        {
          icon: 'phone-call',
          label: 'Позвонить через телефон',
          onPress: closeFirst(() => onCallOutside(phone)),
        },
      ]}
      onClose={onClose}
    />
  );
}
