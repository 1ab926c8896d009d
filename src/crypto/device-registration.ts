export interface DeviceRegistration {
  deviceId: string;
  isNewRegistration: boolean;
}
export declare function ensureDeviceRegistered(): Promise<DeviceRegistration>;
export declare function ensurePrekeyPoolTopUp(deviceId: string): Promise<void>;
export declare function reportDeviceAppVersion(deviceId: string): Promise<void>;
export declare function deviceModelLabel(): string | undefined;
