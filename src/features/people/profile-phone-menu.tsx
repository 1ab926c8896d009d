import { useRouter } from 'expo-router';
import { ActionMenu } from '@/ui/action-menu';

interface ProfilePhoneMenuProps {
  phone: string;
  onCallOutside(phone: string): void;
  onClose(): void;
}

export function ProfilePhoneMenu({ phone, onCallOutside, onClose }: ProfilePhoneMenuProps) {
  const router = useRouter();
  return (
    <ActionMenu
      title={phone}
      items={[
        {
          icon: 'phone',
          label: 'Позвонить в приложении',
          onPress: () => router.push({ pathname: '/calls/new', params: { number: phone } }),
        },
        {
          icon: 'phone-call',
          label: 'Позвонить через телефон',
          onPress: () => onCallOutside(phone),
        },
      ]}
      onClose={onClose}
    />
  );
}
