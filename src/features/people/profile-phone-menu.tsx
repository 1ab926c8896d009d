import { useRouter } from 'expo-router';
import { ActionMenu } from '@/ui/action-menu';

interface ProfilePhoneMenuProps {
  phone: string;
  onPhoneCall(phone: string): void;
  onClose(): void;
}

export function ProfilePhoneMenu({ phone, onPhoneCall, onClose }: ProfilePhoneMenuProps) {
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
          onPress: () => onPhoneCall(phone),
        },
      ]}
      onClose={onClose}
    />
  );
}
