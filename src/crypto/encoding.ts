export declare function bytesToBase64(bytes: Uint8Array): string;
export declare function base64ToBytes(text: string): Uint8Array;
export declare function bytesToHex(bytes: Uint8Array): string;
export declare function utf8Bytes(text: string): Uint8Array;
export declare function utf8Text(bytes: Uint8Array): string;
