export { HandleRoute as default } from '@/shell/handle-route';
