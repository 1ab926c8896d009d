export { ForwardScreen as default } from '@/features/chat-list/forward-screen';
