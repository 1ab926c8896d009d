export const CALL_RED = '#E5484D';
export const CALL_GREEN = '#2BB673';
