export declare function resetChatKeyBackup(): void;
