export const isHasNetwork = async (): Promise<boolean> => navigator.onLine !== false;
