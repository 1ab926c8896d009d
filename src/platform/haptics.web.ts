export type ImpactStyle = 'light' | 'medium' | 'heavy' | 'soft' | 'rigid';
export type NotifyType = 'success' | 'warning' | 'error';

export function impact(_style: ImpactStyle = 'light') {}

export function clockTick() {}

export function keyboardTap() {}

export function selection() {}

export function notify(_type: NotifyType) {}
